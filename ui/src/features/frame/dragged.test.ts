import { expect, test } from "vitest";
import { dragged } from "./dragged";

test("what is dragged stays inside the frame, and a zoom keeps its proportions", () => {
    const rect = { x: 0.25, y: 0.25, w: 0.5, h: 0.5 };
    expect(dragged(rect, null, { x: 1, y: -1 })).toEqual({ x: 0.5, y: 0, w: 0.5, h: 0.5 });
    expect(dragged(rect, { x: 1, y: 1 }, { x: 0.125, y: 1 })).toEqual({
        x: 0.25,
        y: 0.25,
        w: 0.625,
        h: 0.75,
    });
    expect(dragged(rect, { x: 0, y: 0 }, { x: -1, y: 0 }, { isWindow: true })).toEqual({
        x: 0,
        y: 0,
        w: 0.75,
        h: 0.75,
    });
    expect(dragged(rect, { x: 1, y: 1 }, { x: -1, y: -1 }, { isWindow: true })).toEqual({
        x: 0.25,
        y: 0.25,
        w: 0.125,
        h: 0.125,
    });
});
