import { expect, test } from "vitest";
import type { PieceBehind } from "../../api/contracts";
import { describeBehind } from "./behind";

const cut = (start_ns: number, end_ns: number, what: string) => ({ range: { start_ns, end_ns }, what });
const all = cut(10, 40, "«no tome más»");
const smaller = cut(10, 20, "«no»");
const other = cut(60, 90, "«nunca»");

test.each([
    { held: [[10, 20]], says: "conserva «no»", why: "the larger one was given back" },
    {
        held: [
            [10, 20],
            [60, 70],
        ],
        says: "conserva «no» y «nunca»",
        why: "the piece begins within another",
    },
    { held: [[70, 90]], says: "conserva «nunca»", why: "the piece holds only its end" },
])("names the cuts that a piece still holds: $why", ({ held, says }) => {
    const removed = held.map(([start_ns, end_ns]) => ({ start_ns, end_ns }));
    const piece = { corrections: [], removed } as unknown as PieceBehind;
    expect(describeBehind([piece], [all, smaller, other]).says).toBe(says);
});
