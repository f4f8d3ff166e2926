import { expect, test } from "vitest";
import cases from "../../../../../src/domain/timeline/finding_cases.json";
import type {
    EditDecisionList,
    EdlItem,
    EdlItemKind,
    EdlTrackKind,
    MaskProposal,
    RecordingSession,
} from "../../../api/contracts";
import { isMasked, masksForExport, masksForRecording, usesOf } from "./findingMasks";
import { framing, toFrame } from "./framing";

const SECOND = 1_000_000_000;
const size = { width: 1920, height: 1080 };
const session = {
    tracks: [
        { id: "screen", ...size },
        { id: "camera", ...size },
    ],
} as unknown as RecordingSession;

type Entry = [kind: EdlTrackKind, from: number, to: number, content: object];

// Times are in seconds.
function listOf(frame: typeof size, ...entries: Entry[]) {
    const tracks = entries.map(([kind, from, to, content], index) => ({
        kind,
        items: [
            {
                id: `${index}`,
                enabled: true,
                timeline: { start_ns: from * SECOND, end_ns: to * SECOND },
                kind: content as EdlItemKind,
            },
        ],
    }));
    return { ...frame, duration_ns: 10 * SECOND, tracks } as unknown as EditDecisionList;
}

const media = (track_id: string, from: number, to: number, more = {}) => ({
    type: "MEDIA",
    track_id,
    source: { start_ns: from * SECOND, end_ns: to * SECOND },
    ...more,
});

const key = (value: number, at = 0) => ({ at_ns: at * SECOND, value, easing: "LINEAR" as const });

function proposal(from: number, to: number, [x, y, w, h]: number[], more: Partial<MaskProposal> = {}) {
    return {
        finding_id: "found",
        range: { start_ns: from * SECOND, end_ns: to * SECOND },
        effect: "BLUR",
        x: [key(x, from)],
        y: [key(y, from)],
        w: [key(w, from)],
        h: [key(h, from)],
        ...more,
    } as MaskProposal;
}

// The seconds of a mask and the place that it begins with.
function shape({ timeline, kind }: EdlItem) {
    if (kind.type !== "MASK") throw new Error("no mask");
    const { x, y, w, h } = kind;
    return [
        timeline.start_ns / SECOND,
        timeline.end_ns / SECOND,
        ...[x, y, w, h].map(([first]) => Number(first.value.toFixed(4))),
    ];
}

const upright = { width: 1080, height: 1920 };

test("what another format showed is hidden where the list shows it", () => {
    const screen = media("screen", 0, 10);
    const list = listOf(upright, ["SCREEN", 0, 10, screen]);
    const place = { x: 0.4, y: 0.5, w: 0.1, h: 0.05 };
    const wide = { frame_width: 1920, frame_height: 1080 };
    const there = toFrame(framing({ crop: null, placement: null }, size, upright), place);
    const expected = [there.x, there.y, there.w, there.h].map((value) => Number(value.toFixed(4)));
    expect(masksForExport(list, session, proposal(2, 5, [0.4, 0.5, 0.1, 0.05], wide)).map(shape)).toEqual([
        [2, 5, ...expected],
    ]);
});

test("the same place on another picture is another place of the list", () => {
    const crop = { x: 0, y: 0, w: 0.5, h: 0.5 };
    const list = listOf(
        upright,
        ["SCREEN", 0, 4, media("screen", 0, 4)],
        ["VIDEO", 4, 10, media("camera", 4, 10, { crop })],
    );
    const wide = { frame_width: 1920, frame_height: 1080 };
    const square = proposal(2, 5, [0.45, 0.5, 0.1, 0.05], wide);
    // A picture that is cropped to the same form is framed alike.
    expect(masksForExport(list, session, square).map(shape)).toHaveLength(1);
    const placed = listOf(
        upright,
        ["SCREEN", 0, 4, media("screen", 0, 4)],
        ["VIDEO", 4, 10, media("camera", 4, 10, { placement: { x: 0, y: 0.3, w: 1, h: 0.4 } })],
    );
    expect(masksForExport(placed, session, square).map((mask) => shape(mask).slice(0, 2))).toEqual([
        [2, 4],
        [4, 5],
    ]);
});

test("a zoom had enlarged and moved what the export showed", () => {
    const zoom = { type: "ZOOM", scale: [key(2)], center_x: [key(0.75)], center_y: [key(0.25)] };
    const list = listOf(size, ["SCREEN", 0, 10, media("screen", 0, 10)], ["OVERLAYS", 1, 3, zoom]);
    expect(masksForExport(list, session, proposal(1, 3, [0.2, 0.4, 0.2, 0.1])).map(shape)).toEqual([
        [1, 3, 0.6, 0.2, 0.1, 0.05],
    ]);
});

test("each use of a recorded stretch gets a mask at its own time", () => {
    const list = listOf(
        size,
        ["SCREEN", 0, 4, media("screen", 10, 14)],
        ["SCREEN", 4, 8, media("screen", 12, 16, { crop: { x: 0, y: 0, w: 0.5, h: 0.5 } })],
        ["SCREEN", 8, 10, media("screen", 12, 14, { crop: { x: 0.5, y: 0, w: 0.5, h: 0.5 } })],
        ["VIDEO", 0, 10, media("camera", 10, 20)],
    );
    const moving = proposal(13, 15, [0.1, 0.1, 0.1, 0.1], {
        track_id: "screen",
        x: [key(0.1, 13), key(0.3, 15)],
    });
    const masks = masksForRecording(list, session, moving);
    expect(masks.map(shape)).toEqual([
        [3, 4, 0.1, 0.1, 0.1, 0.1],
        [5, 7, 0.2, 0.2, 0.2, 0.2],
    ]);
    const seen = { track_id: "screen", range: moving.range, rect: { x: 0.1, y: 0.1, w: 0.1, h: 0.1 } };
    expect(usesOf(list, seen)).toEqual(masks.map(({ timeline }) => timeline));
    expect(masks[1].kind).toMatchObject({
        x: [{ value: 0.2 }, { at_ns: 7 * SECOND, value: expect.closeTo(0.6, 6) }],
    });
});

test("the backend sees a finding in the same pieces", () => {
    const range = ([from, to]: number[]) => ({ start_ns: from * SECOND, end_ns: to * SECOND });
    const rect = ([x, y, w, h]: number[]) => ({ x, y, w, h });
    const read = (items: (string | number | number[])[][]) => ({
        tracks: items.map(([track, from, to, name, start, crop]) => {
            const [kind, state] = String(track).split(" ");
            const timeline = range([Number(from), Number(to)]);
            const content =
                start === undefined
                    ? { type: "MASK", privacy_finding_id: name }
                    : media(String(name), Number(start), Number(start) + Number(to) - Number(from), {
                          crop: crop ? rect(crop as number[]) : null,
                      });
            const item = { id: "", enabled: state !== "off", timeline, kind: content };
            return { kind, hidden: state === "hidden", items: [item] };
        }),
    });
    const listFrom = (items: (string | number | number[])[][]) => read(items) as unknown as EditDecisionList;
    const seen = { ...cases.seen, range: range(cases.seen.range), rect: rect(cases.seen.rect) };
    for (const { name, items, uses } of cases.lists)
        expect(usesOf(listFrom(items), seen), name).toEqual(uses.map(range));
    for (const { use, items, masked } of cases.masks)
        expect(isMasked(listFrom(items), "found", range(use))).toBe(masked);
});
