import { expect, test } from "vitest";
import type { EdlItem, TranscriptSegment } from "../../../api/contracts";
import type { List } from "./edits";
import { withCorrected } from "./speech";

const time = (start: number, end: number) => ({ start_ns: start * 1e9, end_ns: end * 1e9 });
const item = (range: number[], kind: object) => ({ timeline: time(range[0], range[1]), kind, enabled: true });

// From second 10 of the recording on, in two subtitles.
const piece = (...texts: string[]) =>
    ({
        duration_ns: 8e9,
        tracks: [
            { kind: "AUDIO", items: [item([0, 8], { type: "MEDIA", source: time(10, 18) })] },
            {
                kind: "SUBTITLES",
                items: texts.map((text, index) =>
                    item([index * 4, index * 4 + 4], { type: "SUBTITLE", text }),
                ),
            },
        ],
    }) as unknown as List;

const spoken = (text: string, start: number, end: number) => {
    const words = text.split(" ");
    const length = (end - start) / words.length;
    return {
        text,
        ...time(start, end),
        words: words.map((word, index) => ({
            text: word,
            ...time(start + index * length, start + (index + 1) * length),
        })),
    } as unknown as TranscriptSegment;
};

const textsOf = ({ tracks }: List) =>
    tracks[1].items.map(({ kind }: EdlItem) => kind.type === "SUBTITLE" && kind.text);

test.each([
    // The other subtitle says the same, and so does this one a little earlier.
    [
        "La sal y la sol",
        "La sal y la sal",
        ["La sol y\nla sol", "la sol"],
        ["La sol y\nla sal", "la sol"],
        10,
    ],
    [
        "Tome el medicamento",
        "Tome este medicamento",
        ["Tome el\nmedicamento"],
        ["Tome este\nmedicamento"],
        10,
    ],
    [
        "Baja la tensión.",
        "Baja un poco la tensión.",
        ["uno", "Baja la tensión."],
        ["uno", "Baja un poco la tensión."],
        14,
    ],
    ["Pues baja la sal", "baja la sal", ["Pues baja", "la sal"], ["baja", "la sal"], 10],
    // Not heard in the piece, or written otherwise there.
    ["Baja la sol", "Baja la sal", ["Baja la sol"], ["Baja la sol"], 30],
    ["Baja la sol", "Baja la sal", ["Baja el sodio"], ["Baja el sodio"], 10],
])("«%s» becomes «%s» where it is said", (before, after, subtitles, becomes, start) => {
    const list = piece(...subtitles);
    const next = withCorrected(list, spoken(before, start, start + 4), after);
    expect(textsOf(next)).toEqual(becomes);
    expect(next === list).toBe(subtitles.join() === becomes.join());
});
