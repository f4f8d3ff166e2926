import { expect, test } from "vitest";
import cases from "../../../../../src/editorial/publications/measuring_cases.json";
import type { PublicationRules, PublicationUnit } from "../../../api/contracts";
import { type Companions, measure } from "./measure";

const rules = cases.rules as unknown as Record<string, PublicationRules>;

test.each(cases.cases)("the page measures $name as the backend does", (one) => {
    const { blocks, characters, words, hashtags } = measure(
        rules[one.rules],
        one.units as PublicationUnit[],
        one.companions as Companions,
    );
    const rows = blocks.map(({ label, unit_id, heading, text, chars, limit }) => [
        label,
        unit_id ?? null,
        heading ?? null,
        text,
        chars,
        limit,
    ]);
    const { warnings: _, ...expected } = one.expected;
    expect({ blocks: rows, characters, words, hashtags }).toEqual(expected);
});
