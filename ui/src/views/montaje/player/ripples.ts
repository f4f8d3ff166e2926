import type { ClickEvent, EditDecisionList, RecordingSession } from "../../../api/contracts";
import { framing, toFrame } from "../../../features/timeline/framing";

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
    const screens = list.tracks.filter(({ kind }) => kind === "SCREEN").flatMap(({ items }) => items);
    const found = screens.flatMap(({ enabled, kind, timeline }): Ripple[] => {
        if (!enabled || kind.type !== "MEDIA") return [];
        const track = session.tracks.find(({ id }) => id === kind.track_id);
        if (!track?.width || !track.height) return [];
        const size = { width: track.width, height: track.height };
        const framed = framing(kind, size, list);
        return clicks.flatMap(({ at_ns: at, x_physical: x, y_physical: y }) => {
            const time = at + timeline.start_ns - kind.source.start_ns;
            const point = { x: x / size.width, y: y / size.height, w: 0, h: 0 };
            const { part } = framed;
            const isShown =
                at >= kind.source.start_ns &&
                at < kind.source.end_ns &&
                isWithin((point.x - part.x) / part.w) &&
                isWithin((point.y - part.y) / part.h);
            return isShown && isMarked(time) ? [{ ...toFrame(framed, point), at: time }] : [];
        });
    });
    return {
        clicks: found.sort((a, b) => a.at - b.at),
        radius: highlights[0].radius_rel,
        color: highlights[0].color,
    };
}
