import { expect, test } from "vitest";
import type { ExportReviewFinding } from "../../api/contracts";
import { seenTogether } from "./seenTogether";

function seen(from: number, to: number, x = 0.5, resolution = "PENDING") {
    const range = { start_ns: from * 1e9, end_ns: to * 1e9 };
    const location = { type: "FRAME", range, rect: { x, y: 0.1, w: 0.2, h: 0.03 }, track_id: "export" };
    return { finding: { location, resolution }, format: "9:16" } as unknown as ExportReviewFinding;
}

test("what is read in one picture and not in the next is hidden at once", () => {
    const [first, next, later] = [seen(0, 1), seen(9, 10, 0.51), seen(40, 41)];
    const elsewhere = seen(5, 6, 0.1);
    const decided = seen(3, 4, 0.5, "DISMISSED_FALSE_POSITIVE");
    const all = [later, elsewhere, next, decided, first];
    expect(seenTogether(next, all)).toEqual([first, next]);
    expect(seenTogether(later, all)).toEqual([later]);
});
