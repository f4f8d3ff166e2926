import { expect, test } from "vitest";
import cases from "../../../../../src/domain/timeline/cases.json";
import type {
    EdlItem,
    EdlItemKind,
    EdlTrack,
    EdlTrackKind,
    Keyframe,
    MediaShape,
    NormRect,
} from "../../../api/contracts";
import { crossfades } from "./crossfades";
import { cut, insertGap, split } from "./edits";
import { framing, toFrame, toPicture } from "./framing";
import { valueAt } from "./keys";
import { laidOutAnew, layoutOf } from "./layout";
import { maskBox, regionBox, transitionWindows, zoomWindow } from "./windows";

// The cases are those of the backend's tests. Times are in milliseconds.

type Key = [number, number, Keyframe["easing"]?];
type Case = [type: string, start: number, end: number, content?: number | Key[], review?: string];
type SubtitleCase = [type: string, start: number, end: number, text: string, heard?: string, review?: string];
type Tracks = Record<string, Case[]>;

const ns = (milliseconds: number) => milliseconds * 1e6;

function readKeys(keys: unknown): Keyframe[] {
    return (keys as Key[]).map(([at, value, easing]) => ({
        at_ns: ns(at),
        value,
        easing: easing ?? "LINEAR",
    }));
}

const oneKey = (value: number) => readKeys([[0, value]]);

function readKind([type, start, end, content, review]: Case): EdlItemKind {
    if (type === "MEDIA")
        return {
            type: "MEDIA",
            source: { start_ns: ns(content as number), end_ns: ns((content as number) + end - start) },
        } as EdlItemKind;
    if (type === "MASK")
        return {
            type: "MASK",
            x: readKeys(content),
            y: oneKey(0),
            w: oneKey(0.1),
            h: oneKey(0.1),
            needs_manual_review: review !== undefined,
        } as EdlItemKind;
    return { type: "TITLE", text: "", style: "", subtitle: null };
}

// What was heard is written "Hola@0-500 Ana@500-900".
function readSubtitle([, , , text, heard, review]: SubtitleCase): EdlItemKind {
    if (review) return { type: "SUBTITLE", text, needs_manual_review: true };
    const words = heard?.split(" ").map((word) => {
        const [said, start, end] = word.split(/[@-]/);
        return { text: said, start_ns: ns(Number(start)), end_ns: ns(Number(end)), confidence: null };
    });
    return { type: "SUBTITLE", text, ...(words && { heard: words }) };
}

function readList(tracks: unknown): { tracks: EdlTrack[]; duration_ns: number } {
    const read = Object.entries(tracks as Tracks).map(([name, items]) => ({
        id: name,
        kind: name.split(" ")[0] as EdlTrackKind,
        name,
        items: items.map(
            (item): EdlItem => ({
                id: "",
                timeline: { start_ns: ns(item[1]), end_ns: ns(item[2]) },
                kind: item[0] === "SUBTITLE" ? readSubtitle(item as unknown as SubtitleCase) : readKind(item),
                enabled: true,
            }),
        ),
        muted: false,
        locked: name.includes(" "),
        hidden: false,
    }));
    const ends = read
        .flatMap((track) => track.items)
        .flatMap((item) => (item.kind.type === "MEDIA" ? item.timeline.end_ns : []));
    return { tracks: read, duration_ns: Math.max(0, ...ends) };
}

test("values follow their keys", () => {
    for (const { keys, at } of cases.values)
        for (const [time, value] of at) expect(valueAt(readKeys(keys), ns(time), -1)).toBeCloseTo(value, 12);
});

test("zooms, masks and transitions take their place", () => {
    for (const { scale, x, y, window } of cases.zooms) {
        const shown = zoomWindow({ scale: readKeys(scale), center_x: readKeys(x), center_y: readKeys(y) }, 0);
        expect([shown.x, shown.y, shown.w]).toEqual(window);
    }
    for (const { rect, frame, box } of cases.masks) {
        const [x, y, w, h] = rect.map(oneKey);
        expect(Object.values(maskBox({ x, y, w, h }, 0, frame[0], frame[1]))).toEqual(box);
    }
    for (const { duration, item, length, window } of cases.transitions) {
        const edl = readList({ TRANSITIONS: [["TITLE", ...item]] });
        edl.duration_ns = ns(duration);
        edl.tracks[0].items[0].kind = { type: "TRANSITION", style: "FADE", duration_ms: length };
        expect(transitionWindows(edl)).toEqual(
            window ? [{ style: "FADE", start_ns: ns(window[0]), end_ns: ns(window[1]) }] : [],
        );
    }
});

test("regions stay inside the frame", () => {
    for (const { rect, frame, box } of cases.regions) {
        const [x, y, w, h] = rect.map(oneKey);
        expect(Object.values(regionBox({ x, y, w, h }, 0, frame[0], frame[1]))).toEqual(box);
    }
});

test("crossfades join pictures that touch", () => {
    for (const { items, middle, still } of cases.crossfades) {
        const edl = readList({
            SCREEN: items.map(([start, end]) => ["MEDIA", start, end, 0]),
            TRANSITIONS: [["TITLE", middle - 1, middle + 1]],
        });
        edl.duration_ns = ns(9000);
        const [before, after] = edl.tracks[0].items;
        [before.id, after.id] = ["before", "after"];
        edl.tracks[1].items[0].kind = { type: "TRANSITION", style: "CROSSFADE", duration_ms: 600 };
        expect(Object.fromEntries(crossfades(edl))).toEqual(
            still ? { before: { before: 0, after: ns(still) }, after: { before: ns(still), after: 0 } } : {},
        );
    }
});

test.each(cases.framings)("$name", ({ source, frame, crop, placement, part, rects }) => {
    const rect = ([x, y, w, h]: number[]): NormRect => ({ x, y, w, h });
    const size = ([width, height]: number[]) => ({ width, height });
    const expectRect = (found: NormRect, wanted: number[]) => {
        for (const [side, value] of Object.values(found).entries())
            expect(value).toBeCloseTo(wanted[side], 9);
    };
    const media = { crop: crop ? rect(crop) : null, placement: placement ? rect(placement) : null };
    const found = framing(media, size(source), size(frame));
    expectRect(found.part, part);
    for (const { frame: inFrame, picture } of rects) {
        expectRect(toPicture(found, rect(inFrame)), picture);
        expectRect(toFrame(found, rect(picture)), inFrame);
    }
});

test("pictures are laid out for each format, and stay where the user has placed them", () => {
    const look = (wanted: (typeof cases.layouts)[number]["camera"] | null) => {
        const [x, y, w, h] = wanted?.placement ?? [];
        return {
            crop: null,
            placement: wanted && { x, y, w, h },
            shape: (wanted?.shape ?? "RECTANGLE") as MediaShape,
        };
    };
    const screen = { width: 1920, height: 1080 };
    const sized = ({ frame: [width, height] }: (typeof cases.layouts)[number]) =>
        layoutOf({ width, height }, screen);
    for (const from of cases.layouts)
        for (const to of cases.layouts)
            for (const [name, track] of [
                ["screen", "SCREEN"],
                ["camera", "WEBCAM"],
                ["whole", "VIDEO"],
            ] as const) {
                const found = laidOutAnew(look(from[name]), track, screen, sized(from), sized(to));
                const wanted = look(to[name]);
                expect(found.shape).toBe(wanted.shape);
                for (const [side, value] of Object.entries(wanted.placement ?? {}))
                    expect(found.placement?.[side as keyof NormRect]).toBeCloseTo(value, 9);
                expect(found.placement === null).toBe(wanted.placement === null);
            }
    const placed = { crop: null, placement: { x: 0.1, y: 0.1, w: 0.5, h: 0.5 }, shape: null };
    expect(laidOutAnew(placed, "SCREEN", screen, sized(cases.layouts[0]), sized(cases.layouts[1]))).toBe(
        placed,
    );
});

test.each(cases.edits)("$name", ({ tracks, edit, becomes }) => {
    const before = readList(tracks);
    const edits = edit as { cut?: number[]; insert?: number[]; split?: number; locked?: string };
    const after = edits.cut
        ? cut(before, { start_ns: ns(edits.cut[0]), end_ns: ns(edits.cut[1]) })
        : edits.insert
          ? insertGap(before, ns(edits.insert[0]), ns(edits.insert[1]), edits.locked ? "move" : "stay")
          : split(before, ns(edits.split ?? 0));
    const wanted = readList(becomes);
    expect(after.duration_ns).toBe(wanted.duration_ns);
    for (const [index, track] of wanted.tracks.entries()) {
        const items = after.tracks[index].items;
        expect(items.map((item) => item.timeline)).toEqual(track.items.map((item) => item.timeline));
        for (const [place, { kind }] of track.items.entries()) {
            const found = items[place].kind;
            if (kind.type === "SUBTITLE" && found.type === "SUBTITLE")
                expect([found.text, Boolean(found.needs_manual_review)]).toEqual([
                    kind.text,
                    Boolean(kind.needs_manual_review),
                ]);
            if (kind.type === "MEDIA") expect(found).toMatchObject({ source: kind.source });
            if (kind.type !== "MASK" || found.type !== "MASK") continue;
            expect(found.needs_manual_review).toBe(kind.needs_manual_review);
            for (const { at_ns, value } of kind.x) expect(valueAt(found.x, at_ns, -1)).toBeCloseTo(value, 3);
        }
    }
});
