import { expect, test } from "vitest";
import type { Keyframe } from "../../../api/contracts";
import { withValue } from "../list/keying";
import { dragged } from "./handles";

const frame = 1e9 / 30;
const key = (at: number, value: number, easing: Keyframe["easing"] = "LINEAR") => ({
    at_ns: at * frame,
    value,
    easing,
});

test("a value set by hand changes the only key, the one at this moment, or makes one", () => {
    expect(withValue([key(0, 1)], 50 * frame, 2, 30)).toEqual([key(0, 2)]);
    const two = [key(0, 1, "HOLD"), key(60, 5)];
    expect(withValue(two, 60 * frame + 1, 2, 30)).toEqual([two[0], key(60, 2)]);
    expect(withValue(two.toReversed(), 30 * frame, 2, 30)).toEqual([two[0], key(30, 2, "HOLD"), two[1]]);
});

test("what is dragged stays inside the frame, and a zoom keeps its proportions", () => {
    const rect = { x: 0.25, y: 0.25, w: 0.5, h: 0.5 };
    expect(dragged(rect, null, { x: 1, y: -1 })).toEqual({ x: 0.5, y: 0, w: 0.5, h: 0.5 });
    expect(dragged(rect, { x: 1, y: 1 }, { x: 0.125, y: 1 })).toEqual({
        x: 0.25,
        y: 0.25,
        w: 0.625,
        h: 0.75,
    });
    expect(dragged(rect, { x: 0, y: 0 }, { x: -1, y: 0 }, true)).toEqual({ x: 0, y: 0, w: 0.75, h: 0.75 });
    expect(dragged(rect, { x: 1, y: 1 }, { x: -1, y: -1 }, true)).toEqual({
        x: 0.25,
        y: 0.25,
        w: 0.125,
        h: 0.125,
    });
});
