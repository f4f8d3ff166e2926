import type { PublicationUnit } from "../../../api/contracts";
import { trimmed } from "../../../features/writing/units";

const BETWEEN = "\n\n";

function parts(units: PublicationUnit[]) {
    return units.flatMap(({ id, heading, text }) =>
        [
            { id, text: trimmed(heading ?? ""), isHeading: true, indent: 0 },
            { id, text: trimmed(text), isHeading: false, indent: text.indexOf(trimmed(text)) },
        ].filter((part) => part.text),
    );
}

// Headings and texts, as the backend joins them.
export function joinedText(units: PublicationUnit[]) {
    return parts(units)
        .map(({ text }) => text)
        .join(BETWEEN);
}

// Where a character of the joined text stands, which is counted as the backend counts.
export function placeIn(units: PublicationUnit[], character: number) {
    let before = 0;
    for (const { id, text, isHeading, indent } of parts(units)) {
        const characters = [...text];
        if (character < before + characters.length)
            return {
                id,
                at: isHeading ? 0 : indent + characters.slice(0, character - before).join("").length,
            };
        before += characters.length + BETWEEN.length;
    }
    return null;
}
