import { expect, test } from "vitest";
import cases from "../../../src/domain/merge_cases.json";
import { merge, mergeLines } from "./merge";

test.each(cases)("$name", ({ before, mine, theirs, merged, lost = [] }) => {
    const left: string[] = [];
    expect(merge<unknown>(before, mine, theirs, (text) => left.push(text))).toEqual(merged);
    expect(left).toEqual(lost);
});

test.each([
    ["", "dos", "uno", "uno\ndos"],
    ["a", "a\ndos", "a\nuno", "a\nuno\ndos"],
    ["a\nb\nc", "a\nb\nC", "A\nb\nc", "A\nb\nC"],
    ["a\nb\nc", "A\nb\nc", "a\nc", "A\nc"],
    ["a\nb", "a\nb y más", "x\ny", "x\ny\na\nb y más"],
    ["a\nb", "a\nb", "", ""],
])("of the lines %j, %j and %j are made %j", (before, mine, theirs, merged) => {
    expect(mergeLines(before, mine, theirs)).toBe(merged);
});
