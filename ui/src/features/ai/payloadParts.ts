import type { PrivacyFinding } from "../../api/contracts";

export type Part = { text: string; finding?: PrivacyFinding };

// Cuts a text where findings begin and end. They count code points, which strings in JavaScript do not, and from the
// start of the whole text, of which others may have taken some.
export function partsOf(text: string, findings: PrivacyFinding[], pointsBefore = 0): Part[] {
    const places = findings
        .flatMap((finding) =>
            finding.location.type === "TEXT"
                ? [{ finding, start: finding.location.char_start, end: finding.location.char_end }]
                : [],
        )
        .sort((one, other) => one.start - other.start);
    const parts: Part[] = [];
    let points = pointsBefore;
    let at = 0;
    function takeTo(point: number, finding?: PrivacyFinding) {
        const from = at;
        for (; points < point && at < text.length; points++)
            at += (text.codePointAt(at) ?? 0) > 0xffff ? 2 : 1;
        if (at > from) parts.push({ text: text.slice(from, at), finding });
    }
    for (const { finding, start, end } of places) {
        takeTo(start);
        takeTo(end, finding);
    }
    if (at < text.length) parts.push({ text: text.slice(at) });
    return parts;
}
