import { expect, test } from "vitest";
import type { Keyframe } from "../../../api/contracts";
import { withValue } from "../list/keying";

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
