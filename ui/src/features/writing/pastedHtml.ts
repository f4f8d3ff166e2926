import { asTyped } from "./pastedText";
import { asShown, hasSymbols } from "./symbolFont";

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

// What changes which characters a text shows. Word has a font of its own for plain letters.
type Look = { isRaised: boolean; keepsLines: boolean; letters: string; others: string };

const plain: Look = { isRaised: false, keepsLines: false, letters: "", others: "" };

function lookOf(element: HTMLElement, around: Look): Look {
    // Browsers forget what they don't know.
    const style = element.getAttribute("style") ?? "";
    const declared = (name: string) =>
        new RegExp(`(?:^|[;\\s])${name}:\\s*["']?([^"',;]+)`, "i").exec(style)?.[1].trim();
    const font = declared("font-family") ?? element.getAttribute("face");
    const symbols = declared("mso-symbol-font-family");
    const space = declared("white-space-collapse") ?? declared("white-space");
    const lift = declared("mso-text-raise");
    const align = declared("vertical-align");
    // Pages often lift their <sup> by other means than its alignment.
    const isRaised =
        element.localName === "sup" || align === "super" || (!!lift && /^\d*\.?\d*[1-9]/.test(lift));
    return {
        isRaised: isRaised || (around.isRaised && !align),
        keepsLines: space ? /^(pre|break)/.test(space) : around.keepsLines || element.localName === "pre",
        letters: symbols ?? declared("mso-ascii-font-family") ?? font ?? around.letters,
        others: symbols ?? declared("mso-hansi-font-family") ?? font ?? around.others,
    };
}

function readSymbols(text: string, { letters, others }: Look) {
    if (!hasSymbols(letters) && !hasSymbols(others)) return text;
    return text.replace(/[ -\u007e]+|[^ -\u007e]+/g, (part) => {
        const font = /^[ -\u007e]/.test(part) ? letters : others;
        return hasSymbols(font) ? asShown(part, font) : part;
    });
}

class HtmlReader {
    readonly passages: Written[] = [];
    #runs: Run[] = [];
    #isTitle = false;

    read(parent: Node, format: number, look = plain) {
        for (const node of parent.childNodes)
            if (node.nodeType === Node.TEXT_NODE) this.#addLines(node.nodeValue ?? "", format, look);
            else if (node.nodeType === Node.ELEMENT_NODE) this.#enter(node as HTMLElement, format, look);
    }

    #enter(element: HTMLElement, format: number, around: Look) {
        const name = element.localName;
        if (isUnread(element)) return;
        if (name === "br") return this.#breakLine();
        const look = lookOf(element, around);
        if (!blocks.has(name)) return this.read(element, formatOf(name, element.style, format), look);
        this.close();
        this.#isTitle = /^h\d$/.test(name);
        this.read(element, this.#isTitle ? 0 : format, look);
        this.close();
    }

    #addLines(written: string, format: number, look: Look) {
        const lines = look.keepsLines ? written.split(/\r?\n/) : [written];
        for (const [at, line] of lines.entries()) {
            if (at > 0) this.#breakLine();
            this.#add(line, format, look);
        }
    }

    // Two of them end the paragraph.
    #breakLine() {
        if (this.#runs.at(-1)?.text.endsWith("\n")) this.close();
        else if (this.#runs.length) this.#runs.push({ text: "\n", format: 0 });
    }

    #add(written: string, format: number, look: Look) {
        const last = this.#runs.at(-1);
        const spaced = asTyped(readSymbols(written, look)).replace(/[ \t\r\n\f]+/g, " ");
        const text = !last || /[ \n]$/.test(last.text) ? spaced.replace(/^ /, "") : spaced;
        if (text) this.#runs.push({ text: look.isRaised ? raise(text) : text, format });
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
