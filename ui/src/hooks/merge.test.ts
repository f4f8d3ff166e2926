import { expect, test } from "vitest";
import { merge } from "./merge";

const block = (id: string, text = "") => ({ id, text });

test.each([
    ["different members", { a: 1, b: 1 }, { a: 2, b: 1 }, { a: 1, b: 3 }, { a: 2, b: 3 }],
    ["the same member", { a: 1 }, { a: 2 }, { a: 3 }, { a: 2 }],
    [
        "nested members",
        { a: { b: 1, c: [1] } },
        { a: { b: 2, c: [1] } },
        { a: { b: 1, c: [2] } },
        { a: { b: 2, c: [2] } },
    ],
    [
        "texts of two blocks",
        [block("1"), block("2")],
        [block("1", "mío"), block("2")],
        [block("1"), block("2", "suyo")],
        [block("1", "mío"), block("2", "suyo")],
    ],
    [
        "blocks added and deleted",
        [block("1"), block("2"), block("3")],
        [block("1"), block("2"), block("mío"), block("3")],
        [block("1"), block("suyo"), block("3")],
        [block("1"), block("suyo"), block("mío"), block("3")],
    ],
    [
        "a deleted block that the other has written in",
        [block("1"), block("2")],
        [block("1")],
        [block("1"), block("2", "suyo")],
        [block("1"), block("2", "suyo")],
    ],
    [
        "an order changed by the other",
        [block("1"), block("2")],
        [block("1", "mío"), block("2")],
        [block("2"), block("1")],
        [block("2"), block("1", "mío")],
    ],
])("%s", (_, before, mine, theirs, expected) => {
    expect(merge<unknown>(before, mine, theirs)).toEqual(expected);
});
