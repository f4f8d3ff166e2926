import { expect, test } from "vitest";
import type { TimeRange, Track } from "../../api/contracts";
import { commonEnd, withoutScraps } from "./newPiece";

const range = (start: number, end: number): TimeRange => ({ start_ns: start * 1e9, end_ns: end * 1e9 });

test("joins two cuts with next to nothing between them, unless a word is said there", () => {
    const cuts = [range(8, 9), range(1, 2), range(2.25, 3), range(3.4, 4)];
    expect(withoutScraps(cuts, [range(3.1, 3.3)])).toEqual([range(1, 3), range(3.4, 4), range(8, 9)]);
});

test("a whole recording ends with its first track, unless much or something said follows", () => {
    const track = (end: number) => ({ kind: "CAMERA", segments: [range(0, end)] }) as unknown as Track;
    const ends = (words: TimeRange[], ...tracks: number[]) => commonEnd(tracks.map(track), 60e9, words) / 1e9;
    expect(ends([range(57, 58)], 60, 58.5)).toBe(58.5);
    expect(ends([range(58, 59)], 60, 58.5)).toBe(60);
    expect(ends([], 60, 30)).toBe(60);
});
