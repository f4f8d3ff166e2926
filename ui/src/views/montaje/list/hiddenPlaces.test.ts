import { expect, test } from "vitest";
import type { MaskProposal } from "../../../api/contracts";
import { joinedProposals } from "./hiddenPlaces";

const SECOND = 1_000_000_000;

// Times are in seconds. Between two places a finding moves evenly.
function found(
    finding_id: string,
    from: number,
    to: number,
    ...places: [at: number, x: number, y: number][]
) {
    const keys = (value: (place: [number, number, number]) => number) =>
        places.map((place) => ({ at_ns: place[0] * SECOND, value: value(place), easing: "LINEAR" }));
    return {
        finding_id,
        track_id: "screen",
        range: { start_ns: from * SECOND, end_ns: to * SECOND },
        x: keys(([, x]) => x),
        y: keys(([, , y]) => y),
        w: keys(() => 0.1),
        h: keys(() => 0.03),
    } as MaskProposal;
}

const masksOf = (...proposals: MaskProposal[]) =>
    joinedProposals(proposals)
        .map(({ findings, proposal: { range, x, y, w, h } }) => ({
            findings: findings.toSorted().join(),
            time: [range.start_ns / SECOND, range.end_ns / SECOND],
            from: [x, y, w, h].map(([key]) => Number(key.value.toFixed(3))),
            to: [x, y].map((keys) => Number(keys.at(-1)?.value.toFixed(3))),
        }))
        .toSorted((one, other) => one.findings.localeCompare(other.findings));

test("the rows of a list are hidden by one mask, and what stands far away by another", () => {
    const rows = ["a", "b", "c", "d"].map((id, row) => found(id, 2, 9, [2, 0.1, 0.2 + row * 0.04]));
    expect(masksOf(...rows, found("z", 2, 9, [2, 0.8, 0.9]))).toEqual([
        { findings: "a,b,c,d", time: [2, 9], from: [0.1, 0.2, 0.1, 0.15], to: [0.1, 0.2] },
        { findings: "z", time: [2, 9], from: [0.8, 0.9, 0.1, 0.03], to: [0.8, 0.9] },
    ]);
});

test("a mask ends with what it hides, and another begins when it comes back", () => {
    const rows = [0, 1, 2].flatMap((row) => [
        found(`a${row}`, 0, 10, [0, 0.1, 0.2 + row * 0.04]),
        found(`b${row}`, 12, 20, [12, 0.1, 0.2 + row * 0.04]),
    ]);
    expect(masksOf(...rows).map(({ time }) => time)).toEqual([
        [0, 10],
        [12, 20],
    ]);
});

test("what moves alike is hidden by one mask that moves", () => {
    const down = (id: string, y: number) => found(id, 0, 4, [0, 0.1, y], [4, 0.7, y + 0.5]);
    expect(masksOf(down("a", 0.1), down("b", 0.14), found("z", 0, 4, [0, 0.1, 0.9]))).toEqual([
        { findings: "a,b", time: [0, 4], from: [0.1, 0.1, 0.1, 0.07], to: [0.7, 0.6] },
        { findings: "z", time: [0, 4], from: [0.1, 0.9, 0.1, 0.03], to: [0.1, 0.9] },
    ]);
});

test("a list that scrolls is hidden where it stands", () => {
    // Ten rows are seen at a time, and each needs four seconds to pass.
    const rows = Array.from({ length: 40 }, (_, row) =>
        found(`${row}`, row * 0.4, row * 0.4 + 4, [row * 0.4, 0.1, 0.5], [row * 0.4 + 4, 0.1, 0.1]),
    );
    const masks = masksOf(...rows);
    expect(masks).toHaveLength(1);
    expect(masks[0].from[3]).toBeCloseTo(0.43);
});
