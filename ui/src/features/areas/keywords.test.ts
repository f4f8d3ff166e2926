import { expect, test } from "vitest";
import { keywordFault, readKeywords } from "./keywords";

test("keywords are read once each, in their first spelling", () => {
    expect(readKeywords(" EPOC, asma;epoc\n Polen  de olivo ,;")).toEqual(["EPOC", "asma", "Polen de olivo"]);
});

test("what doesn't fit is said before it is lost", () => {
    const many = Array.from({ length: 13 }, (_, index) => `palabra ${index}`);
    expect(keywordFault(many.slice(1))).toBeUndefined();
    expect(keywordFault(many)).toBe("Son 13 palabras clave, y caben 12.");
    expect(keywordFault(["ñ".repeat(120)])).toBeUndefined();
    expect(keywordFault(["ñ".repeat(121)])).toMatch(/pasa de los 120 caracteres/);
});

test.each([
    ['"HER2/neu" OR (ERBB2)', true],
    ["HER2/neu, ERBB2, orphan drugs", false],
])("a query is no keyword: %s", (text, isRefused) => {
    expect(keywordFault(readKeywords(text)) !== undefined).toBe(isRefused);
});
