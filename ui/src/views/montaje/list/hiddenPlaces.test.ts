import { expect, test } from "vitest";
import type { MaskProposal } from "../../../api/contracts";
import { joinedProposals } from "./hiddenPlaces";

const SECOND = 1_000_000_000;

// Times are in seconds. Each place holds from its time to the next one's.
function found(finding_id: string, to: number, ...places: [at: number, x: number, y: number][]) {
    const keys = (value: (place: [number, number, number]) => number) =>
        places.map((place) => ({ at_ns: place[0] * SECOND, value: value(place), easing: "HOLD" }));
    return {
        finding_id,
        track_id: "screen",
        range: { start_ns: places[0][0] * SECOND, end_ns: to * SECOND },
        x: keys(([, x]) => x),
        y: keys(([, , y]) => y),
        w: keys(() => 0.1),
        h: keys(() => 0.03),
    } as MaskProposal;
}

const masksOf = (...proposals: MaskProposal[]) =>
    joinedProposals(proposals).map(({ findings, proposal: { range, x, y, w, h } }) => ({
        findings: findings.toSorted().join(),
        time: [range.start_ns / SECOND, range.end_ns / SECOND],
        rect: [x, y, w, h].map(([key]) => Number(key.value.toFixed(3))),
    }));

test("the rows of a list are hidden by one mask, and what stands far away by another", () => {
    const rows = ["a", "b", "c", "d"].map((id, row) => found(id, 9, [2, 0.1, 0.2 + row * 0.04]));
    expect(masksOf(...rows, found("z", 9, [2, 0.8, 0.9]))).toEqual([
        { findings: "a,b,c,d", time: [2, 9], rect: [0.1, 0.2, 0.1, 0.15] },
        { findings: "z", time: [2, 9], rect: [0.8, 0.9, 0.1, 0.03] },
    ]);
});

test("what moves is hidden where it stands, each place in its time", () => {
    expect(masksOf(found("a", 9, [0, 0.1, 0.1], [4, 0.6, 0.7]))).toEqual([
        { findings: "a", time: [0, 4], rect: [0.1, 0.1, 0.1, 0.03] },
        { findings: "a", time: [4, 9], rect: [0.6, 0.7, 0.1, 0.03] },
    ]);
});

test("what is read now and then in one place is hidden between too", () => {
    expect(masksOf(found("a", 1, [0, 0.1, 0.1]), found("b", 12, [11, 0.1, 0.1]))).toHaveLength(1);
    expect(masksOf(found("a", 1, [0, 0.1, 0.1]), found("b", 42, [41, 0.1, 0.1]))).toHaveLength(2);
});
