import { expect, test } from "vitest";
import lines from "../../../../src/editorial/documents/joined_lines_cases.json";
import { paragraphsOf } from "./pastedText";

test.each(lines)("$name", ({ lines, paragraphs }) => {
    expect(paragraphsOf(lines.join("\n"))).toEqual(paragraphs);
});

test("lines between empty ones were meant, and a word is whole", () => {
    expect(paragraphsOf("C/ Mayor, 3\nMadrid\n\nAdiós")).toEqual(["C/ Mayor, 3\nMadrid", "Adiós"]);
    expect(paragraphsOf("La hiper\u00adten\u200bsión e\ufb01caz\u00a0y")).toEqual([
        "La hipertensión eficaz y",
    ]);
});
