import { expect, test } from "vitest";
import type { TranscriptSegment } from "../../../api/contracts";
import { lengthWithout, movedEdge, sentencesAround } from "./edges";

const second = 1_000_000_000;
const sentences = [0, 5, 10, 15].map(
    (start) =>
        ({ id: `${start}`, start_ns: start * second, end_ns: (start + 4) * second }) as TranscriptSegment,
);
const range = { start_ns: 5.3 * second, end_ns: 14 * second };

test("an edge moves to the next sentence, and never past the other edge", () => {
    const moved = (edge: "start_ns" | "end_ns", direction: 1 | -1, from = range) =>
        (movedEdge(from, edge, direction, sentences)?.[edge] ?? Number.NaN) / second;
    expect([moved("start_ns", -1), moved("start_ns", 1), moved("end_ns", -1), moved("end_ns", 1)]).toEqual([
        5, 10, 9, 19,
    ]);
    const short = { start_ns: 10 * second, end_ns: 14 * second };
    expect([moved("start_ns", 1, short), moved("end_ns", -1, short)]).toEqual([Number.NaN, Number.NaN]);
});

test("shows what is said around a clip", () => {
    const { before, after } = sentencesAround(range, sentences);
    expect([before?.id, after?.id]).toEqual(["0", "15"]);
});

test("a clip lasts as long as what its cuts leave", () => {
    const cuts = [
        { start_ns: -5, end_ns: 0.5 },
        { start_ns: 0, end_ns: 1 },
    ];
    expect(lengthWithout({ start_ns: 0, end_ns: 3 }, cuts)).toBe(2);
});
