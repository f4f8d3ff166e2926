import { expect, test } from "vitest";
import { hasGivenWay } from "./givenWay";

const textsOf = (text: string) => new Map([["a", text]]);

test.each([
    ["Sal", "Sal fina", "Sal gorda", true],
    ["Sal", "Sal fina", "Sal fina y gorda", false],
    ["Sal", "Sal", "Sal gorda", false],
    ["Sal", "Sal fina", "Sal fina", false],
])("of %s and what was written here, %s, another window makes %s", (known, before, now, isGone) => {
    expect(hasGivenWay(textsOf(known), textsOf(before), textsOf(now))).toBe(isGone);
});
