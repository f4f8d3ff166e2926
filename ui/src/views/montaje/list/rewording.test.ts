import { expect, test } from "vitest";
import cases from "../../../../../src/domain/spanish/spoken/rewording_cases.json";
import { align } from "./rewording";

// The cases are those of the backend's tests.
test.each(cases)("«$written» beside «$heard»", ({ heard, written, phrases }) => {
    const [old, anew] = [heard, written].map((text) => text.split(" ").filter(Boolean));
    const told = align(old, anew).map((phrase) => {
        const before = old.slice(phrase.heard.first, phrase.heard.end).join(" ");
        const now = anew.slice(phrase.written.first, phrase.written.end).join(" ");
        return before === now ? now : `${before}=${now}`;
    });
    expect(told.join("|")).toBe(phrases);
});
