import { expect, test } from "vitest";
import type {
    EdlItem,
    EdlItemKind,
    EdlTrack,
    EdlTrackKind,
    Keyframe,
    MaskItem,
} from "../../../api/contracts";
import { move } from "./arrange";
import { cut, split } from "./edits";
import { markUnseenMasks } from "./review";

const s = 1e9;

const item = (id: string, start: number, end: number, kind: object): EdlItem => ({
    id,
    timeline: { start_ns: start * s, end_ns: end * s },
    kind: kind as EdlItemKind,
    enabled: true,
});
const media = (id: string, start: number, end: number, from = start, track = "camera") =>
    item(id, start, end, {
        type: "MEDIA",
        track_id: track,
        source: { start_ns: from * s, end_ns: (from + end - start) * s },
        crop: null,
        placement: null,
        shape: null,
    });
const key = (at: number, value: number): Keyframe => ({ at_ns: at * s, value, easing: "LINEAR" });
const track = (kind: EdlTrackKind, items: EdlItem[], more = {}): EdlTrack => ({
    id: kind,
    kind,
    name: kind,
    items,
    muted: false,
    locked: false,
    hidden: false,
    ...more,
});

// A mask that follows something from 2 to 8 seconds, and was reviewed.
const mask: MaskItem = {
    effect: "BLUR",
    x: [key(2, 0.1), key(8, 0.5)],
    y: [key(2, 0.2)],
    w: [key(2, 0.2)],
    h: [key(2, 0.2)],
    strength: 0.8,
    needs_manual_review: false,
    privacy_finding_id: null,
};
const list = {
    tracks: [
        track("SCREEN", [media("a", 0, 5), media("b", 5, 10, 20)]),
        track("MASKS", [item("m", 2, 8, { type: "MASK", ...mask })]),
    ],
    duration_ns: 10 * s,
};
type List = typeof list;

const withMask = (change: Partial<MaskItem>, timeline = list.tracks[1].items[0].timeline): List => ({
    ...list,
    tracks: [
        list.tracks[0],
        track("MASKS", [
            {
                ...list.tracks[1].items[0],
                timeline,
                kind: { type: "MASK", ...mask, ...change } as EdlItemKind,
            },
        ]),
    ],
});
const withPictures = (items: EdlItem[], more = {}): List => ({
    ...list,
    tracks: [track("SCREEN", items, more), list.tracks[1]],
});
const onePicture = withPictures([media("a", 0, 10)]);
const isReviewed = (edl: List) =>
    edl.tracks
        .flatMap(({ items }) => items)
        .every(({ kind }) => kind.type !== "MASK" || !kind.needs_manual_review);

test.each<[string, List]>([
    ["the picture before it goes", cut(list, { start_ns: 0, end_ns: s })],
    ["some of its time goes", cut(list, { start_ns: 3 * s, end_ns: 6 * s })],
    ["the picture is divided", split(list, 4 * s)],
    ["the pictures change places", move(list, { start_ns: 0, end_ns: 5 * s }, 10 * s)],
    ["it hides more", withMask({ strength: 1 })],
    ["it is solid from now on", withMask({ effect: "SOLID", strength: 0.1 })],
    ["it lasts shorter", withMask({}, { start_ns: 3 * s, end_ns: 7 * s })],
    ["the picture elsewhere changes", withPictures([media("a", 0, 5), media("b", 5, 8, 20)])],
])("a reviewed mask stays so when %s", (_, after) => {
    expect(isReviewed(markUnseenMasks(list, after))).toBe(true);
});

test.each<[string, List, List?]>([
    ["it lasts longer", withMask({}, { start_ns: 2 * s, end_ns: 9 * s })],
    ["it hides less", withMask({ strength: 0.5 })],
    ["it hides in another way", withMask({ effect: "PIXELATE" })],
    ["it is larger", withMask({ w: [key(2, 0.3)] })],
    ["it moves otherwise", withMask({ x: [{ ...key(2, 0.1), easing: "EASE_IN_OUT" }, key(8, 0.5)] })],
    ["another moment lies under it", withPictures([media("a", 0, 5), media("b", 5, 10, 21)])],
    ["another picture lies under it", withPictures([media("a", 0, 5), media("b", 5, 10, 20, "webcam")])],
    [
        "a picture is laid over part of the one under it",
        { ...list, tracks: [...list.tracks, track("WEBCAM", [media("w", 4, 6, 4, "webcam")])] },
    ],
    ["the picture moves away from under it", withPictures([media("a", 0, 4, 1), media("b", 4, 9, 20)])],
    [
        "something is put in under it",
        withPictures([media("a", 0, 4), media("new", 4, 5, 40), media("c", 5, 11, 4)]),
        onePicture,
    ],
])("a mask has to be reviewed again when %s", (_, after, before = list) => {
    expect(isReviewed(markUnseenMasks(before, after))).toBe(false);
});
