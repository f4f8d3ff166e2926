import { expect, test } from "vitest";
import cases from "../../../../src/slides/decks/text_case.json";
import type { Deck, NormRect } from "../../api/contracts";
import { newElement } from "./parts";

const { format } = cases.deck as unknown as Deck;

test("a new chart stands where room is", () => {
    const usual = newElement("CHART", format).frame;
    const at = (y: number, h: number) => ({ frame: { ...usual, y, h } });
    const meets = (one: NormRect, other: NormRect) => one.y < other.y + other.h && other.y < one.y + one.h;
    expect(newElement("CHART", format, [at(format.safe.top, 0.1)]).frame).toEqual(usual);
    const text = at(usual.y, 0.3);
    const beside = newElement("CHART", format, [text]).frame;
    expect(meets(beside, text.frame)).toBe(false);
    expect(beside.y + beside.h).toBeLessThanOrEqual(1 - format.safe.bottom);
    // Where there is none, at its usual place; but a text box may be almost empty.
    const full = at(format.safe.top, 0.9);
    expect(newElement("CHART", format, [full], [full.frame]).frame).toEqual(usual);
    const line = at(format.safe.top, 0.3).frame;
    expect(meets(newElement("CHART", format, [full], [line]).frame, line)).toBe(false);
});
