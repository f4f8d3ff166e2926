import { expect, test } from "vitest";
import type { PrivacyFinding } from "../../api/contracts";
import { partsOf } from "./payloadParts";

const found = (char_start: number, char_end: number) =>
    ({ location: { type: "TEXT", char_start, char_end } }) as PrivacyFinding;

const marked = (text: string, findings: PrivacyFinding[], pointsBefore?: number) =>
    partsOf(text, findings, pointsBefore)
        .map((part) => (part.finding ? `[${part.text}]` : part.text))
        .join("");

test("a text is cut where its findings are, whatever signs it has and wherever it begins", () => {
    const findings = [found(13, 18), found(2, 5), found(3, 7)];
    expect(marked("🧂 Ana García y Pedro.", findings)).toBe("🧂 [Ana][ G]arcía [y Ped]ro.");
    // Cut in two, it keeps the same marks.
    expect(marked("🧂 Ana ", findings)).toBe("🧂 [Ana][ ]");
    expect(marked("García y Pedro.", findings, 6)).toBe("[G]arcía [y Ped]ro.");
});
