import { expect, test } from "vitest";
import type { EdlItem } from "../../../api/contracts";
import type { List } from "./edits";
import { maskGroups, timesOf, withSeen } from "./maskGroups";

const key = (value: number) => [{ at_ns: 0, value, easing: "LINEAR" }];
const mask = (id: string, start: number, end: number, x: number, finding: string | null = null) =>
    ({
        id,
        enabled: true,
        timeline: { start_ns: start, end_ns: end },
        kind: {
            type: "MASK",
            effect: "BLUR",
            x: key(x),
            y: key(0),
            w: key(0.1),
            h: key(0.1),
            needs_manual_review: true,
            privacy_finding_id: finding,
        },
    }) as unknown as EdlItem;

test("what hides one thing is looked at once, however it was cut", () => {
    const items = [
        mask("a", 0, 10, 0.1, "name"),
        mask("hand", 0, 5, 0.5),
        mask("b", 10, 20, 0.3, "name"),
        mask("hand 2", 5, 9, 0.5),
        mask("other", 9, 12, 0.7),
        mask("c", 30, 40, 0.1, "name"),
    ];
    const list = { duration_ns: 40, tracks: [{ kind: "MASKS", items }] } as unknown as List;
    const groups = maskGroups(list);
    expect(groups.map((group) => group.items.map(({ id }) => id))).toEqual([
        ["a", "b", "c"],
        ["hand", "hand 2"],
        ["other"],
    ]);
    expect(timesOf(groups[0])).toEqual([
        { start_ns: 0, end_ns: 20 },
        { start_ns: 30, end_ns: 40 },
    ]);
    const seen = maskGroups(withSeen(list, [groups[0], groups[2]], true));
    expect(seen.map(({ isSeen }) => isSeen)).toEqual([true, false, true]);
});
