import { expect, test } from "vitest";
import type { AssistantProposal, EditDecisionList } from "../../../api/contracts";
import { placeOf } from "./proposals";

const SECOND = 1_000_000_000;
const range = (start: number, end: number) => ({ start_ns: start * SECOND, end_ns: end * SECOND });

// Seconds 0 to 10 and 20 to 30 of the recording.
const heard = [range(0, 10), range(20, 30)].map((source, index) => ({
    id: String(index),
    enabled: true,
    timeline: range(index * 10, index * 10 + 10),
    kind: { type: "MEDIA", source },
}));
const list = {
    duration_ns: 20 * SECOND,
    tracks: [{ kind: "AUDIO", items: heard }],
} as unknown as EditDecisionList;

test.each([
    ["stays with what is said", range(22, 25), range(12, 15)],
    ["is seen for a moment at least", range(22, 22), range(12, 13.5)],
    ["ends with the piece", range(29, 33), range(19, 20)],
    ["stays where it was once that is cut out", range(12, 14), range(3, 7)],
])("a proposal %s", (_, said, place) => {
    const length = said.end_ns - said.start_ns;
    const made = said.start_ns === 12 * SECOND ? place : { start_ns: 0, end_ns: length };
    expect(placeOf({ range: made, session_range: said } as AssistantProposal, list)).toEqual(place);
});
