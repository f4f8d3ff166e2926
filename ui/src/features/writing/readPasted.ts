import { isHtml, readHtml, textOf } from "./pastedHtml";
import { withoutBreaks } from "./pastedText";

const FIELDS = "textarea, input:is([type=text], [type=search])";
// What mere text doesn't say: a dose that was deleted would stand beside the new one, "10⁹" be 109, and "µg" be "mg".
const SAYS_MORE =
    /<(?:del|s|strike|sup)\b|line-through|vertical-align:\s*super|mso-text-raise|(?:face=|font-family:)\s*["']?(?:symbol|wingdings)/i;

function read(data: DataTransfer) {
    const text = data.getData("text/plain");
    if (!isHtml(data)) return withoutBreaks(text);
    const html = data.getData("text/html");
    if (!SAYS_MORE.test(html)) return text;
    return readHtml(html)
        .map(textOf)
        .join(/\n\s*\n/.test(text) ? "\n\n" : "\n");
}

// Lets every field take what is pasted as it reads at its source, as the sheet of Escritorio does.
export function readPasted() {
    window.addEventListener("paste", (event) => {
        const { target, clipboardData: data, defaultPrevented } = event;
        if (defaultPrevented || !data || !(target instanceof HTMLElement) || !target.matches(FIELDS)) return;
        const text = read(data);
        if (text === data.getData("text/plain")) return;
        event.preventDefault();
        const isLine = target instanceof HTMLInputElement;
        document.execCommand("insertText", false, isLine ? text.replace(/\n+/g, " ") : text);
    });
}
