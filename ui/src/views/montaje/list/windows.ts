import type {
    EditDecisionList,
    Keyframe,
    MaskItem,
    NormRect,
    RegionHighlightItem,
    TimeRange,
    TransitionStyle,
    ZoomItem,
} from "../../../api/contracts";
import { largestValue, valueAt } from "./keys";

// What a zoom shows, a mask hides, a region highlights and a transition takes, as the backend works it out (src/domain/timeline,
// whose cases.json holds both to it).

export function clamp(value: number, least: number, most: number): number {
    return Math.min(Math.max(value, least), most);
}

// The part of the frame that fills it. It never leaves the frame.
export function zoomWindow(zoom: Pick<ZoomItem, "scale" | "center_x" | "center_y">, time: number): NormRect {
    const size = 1 / clamp(valueAt(zoom.scale, time, 1), 1, 8);
    const start = (centers: Keyframe[]) => clamp(valueAt(centers, time, 0.5) - size / 2, 0, 1 - size);
    return { x: start(zoom.center_x), y: start(zoom.center_y), w: size, h: size };
}

// What the list doesn't show, and other formats do, is hidden there only.
export function isBesideFrame({ x, y, w, h }: Pick<MaskItem, "x" | "y" | "w" | "h">): boolean {
    const isBeside = (starts: Keyframe[], lengths: Keyframe[]) =>
        starts.every(({ value }) => value >= 1) ||
        Math.max(...starts.map(({ value }) => value)) + largestValue(lengths) <= 0;
    return isBeside(x, w) || isBeside(y, h);
}

export type PixelBox = { x: number; y: number; width: number; height: number };

// As large as the largest keys for the whole time of the mask, around the middle of the keyed rectangle, and
// inside the frame.
export function maskBox(
    mask: Pick<MaskItem, "x" | "y" | "w" | "h">,
    time: number,
    width: number,
    height: number,
): PixelBox {
    // Even, as the pictures' colours need it.
    const boxLength = (keys: Keyframe[], frame: number) =>
        2 * Math.floor(Math.min(Math.max(Math.round(largestValue(keys) * frame), 8), frame) / 2);
    const boxStart = (starts: Keyframe[], lengths: Keyframe[], frame: number) => {
        const middle = valueAt(starts, time, 0) + valueAt(lengths, time, 0) / 2;
        const length = boxLength(lengths, frame);
        return clamp(Math.round(middle * frame - length / 2), 0, frame - length);
    };
    return {
        x: boxStart(mask.x, mask.w, width),
        y: boxStart(mask.y, mask.h, height),
        width: boxLength(mask.w, width),
        height: boxLength(mask.h, height),
    };
}

const LEAST = 8;

// At least 8 pixels wide and high, and inside the frame.
export function regionBox(
    region: Pick<RegionHighlightItem, "x" | "y" | "w" | "h">,
    time: number,
    width: number,
    height: number,
): PixelBox {
    const side = (starts: Keyframe[], lengths: Keyframe[], frame: number) => {
        const start = clamp(valueAt(starts, time, 0) * frame, 0, frame - LEAST);
        const end = Math.min(start + Math.max(LEAST, valueAt(lengths, time, 0) * frame), frame);
        return [Math.round(start), Math.round(end)];
    };
    const [left, right] = side(region.x, region.w, width);
    const [top, bottom] = side(region.y, region.h, height);
    return { x: left, y: top, width: right - left, height: bottom - top };
}

export type TransitionWindow = TimeRange & { style: TransitionStyle };

// So close to an end of the piece a transition belongs to that end.
const CLOSE = 50_000_000;

// Of all transitions that are shown, in the order of the tracks.
export function transitionWindows(edl: Pick<EditDecisionList, "tracks" | "duration_ns">): TransitionWindow[] {
    const total = edl.duration_ns;
    return edl.tracks
        .filter((track) => !track.hidden)
        .flatMap((track) => track.items)
        .flatMap(({ enabled, kind, timeline }) => {
            if (!enabled || kind.type !== "TRANSITION") return [];
            const length = clamp(kind.duration_ms, 100, 1000) * 1e6;
            const middle = Math.trunc((timeline.start_ns + timeline.end_ns) / 2);
            let [start, end] = [middle - length / 2, middle + length / 2];
            if (timeline.start_ns <= CLOSE) [start, end] = [0, length];
            else if (timeline.end_ns >= total - CLOSE) [start, end] = [total - length, total];
            return [{ style: kind.style, start_ns: Math.max(start, 0), end_ns: Math.min(end, total) }];
        })
        .filter((window) => window.start_ns < window.end_ns);
}
