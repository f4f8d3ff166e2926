import { expect, test } from "vitest";
import type { PublicationUnit } from "../../../api/contracts";
import { joinedText, placeIn } from "./joined";

test("a place in the joined text is found again in its unit, whatever blanks stand around", () => {
    const units = [
        { id: "a", heading: " Tos ", text: "\n  Hola 🧂.\n" },
        { id: "b", heading: null, text: " " },
        { id: "c", heading: null, text: "\tLuis tose." },
    ] as PublicationUnit[];
    const joined = [...joinedText(units)];
    expect(joined.join("")).toBe("Tos\n\nHola 🧂.\n\nLuis tose.");
    const placeOf = (letter: string) => placeIn(units, joined.indexOf(letter));
    expect(placeOf(".")).toEqual({ id: "a", at: 10 });
    expect(placeOf("L")).toEqual({ id: "c", at: 1 });
    expect(placeOf("T")).toEqual({ id: "a", at: 0 });
});
