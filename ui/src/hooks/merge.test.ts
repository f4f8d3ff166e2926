import { expect, test } from "vitest";
import cases from "../../../src/domain/merge_cases.json";
import { merge } from "./merge";

test.each(cases)("$name", ({ before, mine, theirs, merged, lost = [] }) => {
    const left: string[] = [];
    expect(merge<unknown>(before, mine, theirs, (text) => left.push(text))).toEqual(merged);
    expect(left).toEqual(lost);
});
