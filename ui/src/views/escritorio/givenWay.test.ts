import { expect, test } from "vitest";
import type { Script } from "../../api/contracts";
import { hasGivenWay } from "./givenWay";

const scriptOf = (text: string) => ({ scenes: [{ blocks: [{ id: "a", text }] }] }) as unknown as Script;

test.each([
    ["Sal", "Sal fina", "Sal gorda", true],
    ["Sal", "Sal fina", "Sal fina y gorda", false],
    ["Sal", "Sal", "Sal gorda", false],
    ["Sal", "Sal fina", "Sal fina", false],
])("of %s and what was written here, %s, another window makes %s", (known, before, now, isGone) => {
    expect(hasGivenWay(scriptOf(known), scriptOf(before), scriptOf(now))).toBe(isGone);
});
