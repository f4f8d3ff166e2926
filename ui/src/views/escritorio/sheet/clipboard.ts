import { asTyped, paragraphsOf } from "../../../features/writing/pastedText";
import { BOLD, ITALIC, type Passage, type Run, textOf } from "./passages";

// What is copied from a sheet, and what can be pasted into one.

// With all that belongs to the lines.
const OWN = "application/x-vellamor-guion";

const escaped: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", "\n": "<br>" };

function htmlOf({ runs, isTitle }: Passage) {
    const text = runs.map((run) => {
        const plain = run.text.replace(/[&<>\n]/g, (sign) => escaped[sign]);
        const italic = run.format & ITALIC ? `<i>${plain}</i>` : plain;
        return run.format & BOLD ? `<b>${italic}</b>` : italic;
    });
    return isTitle ? `<h2>${text.join("")}</h2>` : `<p>${text.join("")}</p>`;
}

export function writeClipboard(data: DataTransfer, passages: Passage[]) {
    data.setData(OWN, JSON.stringify(passages));
    const written = passages.filter(textOf);
    data.setData("text/html", written.map(htmlOf).join(""));
    data.setData("text/plain", written.map(textOf).join("\n\n"));
}

// Paragraphs stand between empty lines; where there are none, each line is one.
export function readText(text: string): Passage[] {
    return paragraphsOf(text).map((paragraph) => ({ runs: [{ text: paragraph, format: 0 }] }));
}

const BLOCKS =
    "address article aside blockquote body caption dd details div dl dt fieldset figcaption figure footer form h1 h2 h3 h4 h5 h6 header hr li main nav ol p pre section summary table td th tr ul";
const blocks = new Set(BLOCKS.split(" "));
const unread = new Set("del head noscript s script strike style template title".split(" "));
const UNREAD = /line-through|display:\s*none|mso-hide:\s*all/i;
// Word writes a list's signs as text before several blanks, and its comments behind all.
const LIST_SIGN = /^\s*(?:[·•▪§◦●○■Øüo–-]|\(?\p{L}{1,4}[.)]|\(?[\d.]{1,8}\)?)(?:\s*\u00a0){2,}\s*$/u;
const COMMENT = /^(?:msocom|MsoCommentReference)/;

const isUnread = (element: HTMLElement) =>
    unread.has(element.localName) ||
    UNREAD.test(element.getAttribute("style") ?? "") ||
    COMMENT.test(element.className) ||
    (element.localName === "span" && LIST_SIGN.test(element.textContent ?? ""));

// "10" with a raised "9" is 10⁹, and never 109.
const PLAIN = "0123456789+-−=()n";
const RAISED = "⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻⁼⁽⁾ⁿ";
const raise = (text: string) => text.replace(/[\d+\-−=()n]/g, (sign) => RAISED[PLAIN.indexOf(sign)]);

function formatOf(name: string, { fontWeight, fontStyle }: CSSStyleDeclaration, around: number) {
    const isBold = fontWeight
        ? fontWeight === "bold" || Number(fontWeight) >= 600
        : /^(b|strong)$/.test(name);
    const isItalic = fontStyle ? fontStyle !== "normal" : /^(i|em)$/.test(name);
    const bold = fontWeight || isBold ? (isBold ? BOLD : 0) : around & BOLD;
    const italic = fontStyle || isItalic ? (isItalic ? ITALIC : 0) : around & ITALIC;
    return bold | italic;
}

class HtmlReader {
    readonly passages: Passage[] = [];
    #runs: Run[] = [];
    #isTitle = false;

    read(parent: Node, format: number, isRaised = false) {
        for (const node of parent.childNodes)
            if (node.nodeType === Node.TEXT_NODE) this.#add(node.nodeValue ?? "", format, isRaised);
            else if (node.nodeType === Node.ELEMENT_NODE) this.#enter(node as HTMLElement, format, isRaised);
    }

    #enter(element: HTMLElement, format: number, isRaised: boolean) {
        const name = element.localName;
        if (isUnread(element)) return;
        if (name === "br") return this.#breakLine();
        if (!blocks.has(name))
            return this.read(element, formatOf(name, element.style, format), isRaised || name === "sup");
        this.close();
        this.#isTitle = /^h\d$/.test(name);
        this.read(element, this.#isTitle ? 0 : format, isRaised);
        this.close();
    }

    // Two of them end the paragraph.
    #breakLine() {
        if (this.#runs.at(-1)?.text.endsWith("\n")) this.close();
        else if (this.#runs.length) this.#runs.push({ text: "\n", format: 0 });
    }

    #add(written: string, format: number, isRaised: boolean) {
        const last = this.#runs.at(-1);
        const spaced = asTyped(written).replace(/[ \t\r\n\f]+/g, " ");
        const text = !last || /[ \n]$/.test(last.text) ? spaced.replace(/^ /, "") : spaced;
        if (text) this.#runs.push({ text: isRaised ? raise(text) : text, format });
    }

    close() {
        const last = this.#runs.at(-1);
        if (last) last.text = last.text.trimEnd();
        if (this.#runs.some(({ text }) => text.trim()))
            this.passages.push({ runs: this.#runs, ...(this.#isTitle && { isTitle: true }) });
        this.#runs = [];
        this.#isTitle = false;
    }
}

export function readHtml(html: string) {
    const reader = new HtmlReader();
    reader.read(new DOMParser().parseFromString(html, "text/html").body, 0);
    reader.close();
    return reader.passages;
}

export function readClipboard(data: DataTransfer): Passage[] {
    const own = data.getData(OWN);
    if (own) return JSON.parse(own);
    const html = data.getData("text/html");
    const text = data.getData("text/plain");
    // Of a PDF, browsers only know where its lines end.
    const isPdf = text && html.includes('<br role="presentation"');
    return html && !isPdf ? readHtml(html) : readText(text);
}
