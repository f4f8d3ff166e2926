import { expect, test } from "vitest";
import cases from "../../../../src/core/split_cases.json";
import { splitWhiteSpace } from "./readableText";

test("a text has the same words here and in the backend", () => {
    for (const { text, words } of cases) expect(splitWhiteSpace(text), JSON.stringify(text)).toEqual(words);
});
