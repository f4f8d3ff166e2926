import { asTyped } from "./pastedText";

// What Word and pages put onto the clipboard, as it reads there.

export const BOLD = 1;
export const ITALIC = 2;

// Text of one format, which is a sum of the two above. A line break stands as "\n".
export type Run = { text: string; format: number };

export type Written = { runs: Run[]; isTitle?: boolean };

export const textOf = ({ runs }: Written) => runs.map(({ text }) => text).join("");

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
    readonly passages: Written[] = [];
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

// Of a PDF, browsers only know where its lines end.
export function isHtml(data: DataTransfer) {
    const html = data.getData("text/html");
    return html !== "" && !(data.getData("text/plain") && html.includes('<br role="presentation"'));
}
