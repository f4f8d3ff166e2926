import type { ClickEvent, EditDecisionList, RecordingSession } from "../../../api/contracts";
import { framing, toFrame } from "../list/framing";

// A click that is marked, in fractions of the frame.
export type Ripple = { at: number; x: number; y: number };

export type Ripples = { clicks: Ripple[]; radius: number; color: string };

const isWithin = (value: number) => value >= 0 && value <= 1;

// Where the clicks on the recorded screen are seen in the piece. The first highlight gives them their look.
export function ripplesOf(
    list: EditDecisionList,
    { clicks, session }: { clicks: ClickEvent[]; session: RecordingSession },
): Ripples | null {
    const highlights = list.tracks
        .filter(({ kind, hidden }) => kind === "OVERLAYS" && !hidden)
        .flatMap(({ items }) => items)
        .flatMap(({ enabled, kind, timeline }) =>
            enabled && kind.type === "CURSOR_HIGHLIGHT" ? [{ ...kind, ...timeline }] : [],
        );
    if (highlights.length === 0) return null;
    const isMarked = (time: number) =>
        highlights.some(({ start_ns: start, end_ns: end }) => start <= time && time < end);
    const screens = list.tracks
        .filter(({ kind, hidden }) => kind === "SCREEN" && !hidden)
        .flatMap(({ items }) => items);
    const found = screens.flatMap(({ enabled, kind, timeline }): Ripple[] => {
        if (!enabled || kind.type !== "MEDIA") return [];
        const track = session.tracks.find(({ id }) => id === kind.track_id);
        if (!track?.width || !track.height) return [];
        const size = { width: track.width, height: track.height };
        const framed = framing(kind, size, list);
        const { part } = framed;
        const { start_ns: start, end_ns: end } = kind.source;
        return clicks
            .filter(({ at_ns: at }) => start <= at && at < end)
            .map(({ at_ns: at, x_physical: x, y_physical: y }) => ({
                at: at + timeline.start_ns - start,
                x: x / size.width,
                y: y / size.height,
            }))
            .filter(
                ({ at, x, y }) =>
                    isMarked(at) && isWithin((x - part.x) / part.w) && isWithin((y - part.y) / part.h),
            )
            .map(({ at, x, y }) => ({ ...toFrame(framed, { x, y, w: 0, h: 0 }), at }));
    });
    return {
        clicks: found.sort((a, b) => a.at - b.at),
        radius: highlights[0].radius_rel,
        color: highlights[0].color,
    };
}
