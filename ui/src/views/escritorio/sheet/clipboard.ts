import { BOLD, ITALIC, isHtml, readHtml, textOf } from "../../../features/writing/pastedHtml";
import { paragraphsOf } from "../../../features/writing/pastedText";
import type { Passage } from "./passages";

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

export function readClipboard(data: DataTransfer): Passage[] {
    const own = data.getData(OWN);
    if (own) return JSON.parse(own);
    return isHtml(data) ? readHtml(data.getData("text/html")) : readText(data.getData("text/plain"));
}
