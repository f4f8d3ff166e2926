import { expect, test } from "vitest";
import type { Deck } from "../../../api/contracts";
import { changedSlide } from "./changed";

const deckOf = (slides: string) =>
    ({ slides: slides.split(" ").map((slide) => ({ id: slide[0], name: slide })) }) as unknown as Deck;

test.each([
    ["a b c", "a b1 c", "b"],
    ["a b c", "a1 b1 c", undefined],
    ["a c", "a b c", "b"],
    ["a b c", "a b", undefined],
    ["a b c d", "b c d a", undefined],
    ["a b c d", "a d b c", "d"],
    ["a b c", "a b c", undefined],
])("a step from %s to %s leads from the open slide, a, to %s", (before, after, slide) => {
    expect(changedSlide(deckOf(before), deckOf(after), "a")).toBe(slide);
});
