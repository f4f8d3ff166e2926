import { expect, test } from "vitest";
import cases from "../../../../src/editorial/documents/symbol_cases.json";
import { asShown } from "./symbolFont";

test.each(cases)("$text in $font reads $shown", ({ font, text, shown }) => {
    expect(asShown(text, font)).toBe(shown);
});
