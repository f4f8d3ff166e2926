import { expect, test } from "vitest";
import type { EditDecisionList, EdlItem, EdlItemKind, EdlTrack, EdlTrackKind } from "../../../api/contracts";
import { type Edge, move, stretchItem, trim } from "./arrange";
import { findItem, withItem, withNewItem } from "./items";
import { valueAt } from "./keys";

const s = 1e9;
const RECORDED = 60 * s;

// Start and end in the piece and, of pictures and sounds, the start in the recording.
type Case = [name: string, start: number, end: number, from?: number];

function readKind([name, start, end, from]: Case): EdlItemKind {
    if (from !== undefined)
        return {
            type: "MEDIA",
            source: { start_ns: from * s, end_ns: (from + end - start) * s },
        } as EdlItemKind;
    if (name !== "mask") return { type: name === "fade" ? "TRANSITION" : "TITLE" } as EdlItemKind;
    const path = [
        { at_ns: start * s, value: start / 10, easing: "LINEAR" },
        { at_ns: end * s, value: end / 10, easing: "LINEAR" },
    ];
    return { type: "MASK", x: path, y: [], w: [], h: [] } as unknown as EdlItemKind;
}

function listOf(tracks: Partial<Record<EdlTrackKind, Case[]>>, locked: EdlTrackKind[] = []) {
    const read = Object.entries(tracks).map(
        ([kind, items]): EdlTrack => ({
            id: kind,
            kind: kind as EdlTrackKind,
            name: kind,
            items: items.map((item) => ({
                id: item[0],
                timeline: { start_ns: item[1] * s, end_ns: item[2] * s },
                kind: readKind(item),
                enabled: true,
            })),
            muted: false,
            locked: locked.includes(kind as EdlTrackKind),
            hidden: false,
        }),
    );
    return { tracks: read, duration_ns: 10 * s };
}

const written = ({ kind, timeline: { start_ns: start, end_ns: end } }: EdlItem) =>
    [start, end, ...(kind.type === "MEDIA" ? [kind.source.start_ns] : [])].map((time) => time / s);

const write = (tracks: EdlTrack[]) =>
    Object.fromEntries(tracks.map(({ kind, items }) => [kind, items.map(written)]));

// Seconds 5 to 20 of the recording were cut out.
const piece = listOf({
    SCREEN: [
        ["a", 0, 5, 0],
        ["b", 5, 10, 20],
    ],
    AUDIO: [
        ["sound a", 0, 5, 0],
        ["sound b", 5, 10, 20],
    ],
    TITLES: [["title", 6, 8]],
});

test.each<[string, Edge, number, Record<string, number[][]>]>([
    [
        "a",
        "end",
        3,
        {
            SCREEN: [
                [0, 3, 0],
                [3, 8, 20],
            ],
            AUDIO: [
                [0, 3, 0],
                [3, 8, 20],
            ],
            TITLES: [[4, 6]],
        },
    ],
    [
        "a",
        "end",
        7,
        {
            SCREEN: [
                [0, 7, 0],
                [7, 12, 20],
            ],
            AUDIO: [
                [0, 7, 0],
                [7, 12, 20],
            ],
            TITLES: [[8, 10]],
        },
    ],
    [
        "b",
        "start",
        7,
        {
            SCREEN: [
                [0, 5, 0],
                [5, 8, 22],
            ],
            AUDIO: [
                [0, 5, 0],
                [5, 8, 22],
            ],
            TITLES: [[5, 6]],
        },
    ],
    [
        "b",
        "start",
        4,
        {
            SCREEN: [
                [0, 5, 0],
                [5, 11, 19],
            ],
            AUDIO: [
                [0, 5, 0],
                [5, 11, 19],
            ],
            TITLES: [[7, 9]],
        },
    ],
    // Not more than what was cut out, and not more than was recorded.
    [
        "a",
        "end",
        90,
        {
            SCREEN: [
                [0, 20, 0],
                [20, 25, 20],
            ],
            AUDIO: [
                [0, 20, 0],
                [20, 25, 20],
            ],
            TITLES: [[21, 23]],
        },
    ],
    [
        "a",
        "start",
        -3,
        {
            SCREEN: [
                [0, 5, 0],
                [5, 10, 20],
            ],
            AUDIO: [
                [0, 5, 0],
                [5, 10, 20],
            ],
            TITLES: [[6, 8]],
        },
    ],
    // Something of it stays.
    [
        "a",
        "end",
        -1,
        {
            SCREEN: [
                [0, 0.1, 0],
                [0.1, 5.1, 20],
            ],
            AUDIO: [
                [0, 0.1, 0],
                [0.1, 5.1, 20],
            ],
            TITLES: [[1.1, 3.1]],
        },
    ],
])("trims %s at its %s to %d seconds", (name, edge, to, becomes) => {
    const item = piece.tracks[0].items.find(({ id }) => id === name) as EdlItem;
    expect(write(trim(piece, item, edge, to * s, RECORDED).tracks)).toEqual(becomes);
});

test("a stretch moves with all that lies on it, and locked tracks stay", () => {
    const before = listOf(
        {
            SCREEN: [
                ["a", 0, 2, 0],
                ["b", 2, 5, 10],
                ["c", 5, 10, 20],
            ],
            AUDIO: [["sound", 0, 10, 0]],
            TITLES: [
                ["on b", 3, 4],
                ["from b to c", 4.5, 7],
                ["all the time", 0, 10],
            ],
            TRANSITIONS: [["fade", 4.5, 5.5]],
            MASKS: [["mask", 0, 10]],
            MARKERS: [["marker", 6, 7]],
        },
        ["MARKERS"],
    );
    const after = move(before, before.tracks[0].items[1].timeline, 10 * s);
    expect(write(after.tracks)).toEqual({
        SCREEN: [
            [0, 2, 0],
            [2, 7, 20],
            [7, 10, 10],
        ],
        AUDIO: [
            [0, 2, 0],
            [2, 7, 5],
            [7, 10, 2],
        ],
        TITLES: [
            [0, 10],
            [2, 4],
            [8, 9],
        ],
        TRANSITIONS: [[6.5, 7.5]],
        MASKS: [[0, 10]],
        MARKERS: [[6, 7]],
    });
    expect(after.duration_ns).toBe(10 * s);
    const mask = after.tracks[4].items[0].kind;
    if (mask.type !== "MASK") throw new Error("no mask");
    // What it hid at second 3 is now at 8, what it hid at 6 at 3.
    for (const [now, then] of [
        [1, 1],
        [8, 3],
        [3, 6],
    ])
        expect(valueAt(mask.x, now * s, -1)).toBeCloseTo(then / 10, 6);
    const back = move(after, after.tracks[0].items[2].timeline, 2 * s);
    expect(write(back.tracks).SCREEN).toEqual(write(before.tracks).SCREEN);
});

test("a zoom that the user stretches still goes out at its end, and is his from then on", () => {
    const key = (at: number, value: number) => ({ at_ns: at * s, value, easing: "LINEAR" as const });
    const scale = [key(2, 1), key(2.5, 1.6), key(5.5, 1.6), key(6, 1)];
    const kind = { type: "ZOOM", scale, center_x: [key(5, 0.5)], center_y: [], auto: true } as unknown;
    const zoom = { id: "zoom", timeline: { start_ns: 2 * s, end_ns: 6 * s }, kind, enabled: true } as EdlItem;
    const list = withNewItem({ ...piece, duration_ns: 10 * s } as EditDecisionList, "OVERLAYS", zoom);
    const stretched = (edge: Edge, to: number) => {
        const found = findItem(withItem(list, stretchItem(list, zoom, edge, to * s)), "zoom")?.item.kind;
        return found?.type === "ZOOM" && [found.auto, ...found.scale.map(({ at_ns }) => at_ns / s)];
    };
    expect(stretched("end", 8)).toEqual([false, 2, 2.5, 7.5, 8]);
    expect(stretched("start", 1)).toEqual([false, 1, 1.5, 5.5, 6]);
    expect(stretched("end", 2.6)).toEqual([false, 2, 2.3, 2.3, 2.6]);
});
