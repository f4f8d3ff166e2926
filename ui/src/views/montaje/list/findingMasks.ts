import type {
    EditDecisionList,
    EdlItem,
    Keyframe,
    MaskProposal,
    MediaItem,
    NormRect,
    RecordingSession,
    TimeRange,
} from "../../../api/contracts";
import { PICTURES } from "./edits";
import { framing, type PixelSize, toFrame } from "./framing";
import { newItem } from "./items";
import { valueAt } from "./keys";
import { laidOutAnew, layoutOf, screenOf } from "./layout";

// Masks for what was found in a recorded picture. They lie in the frame of the list.

const WHOLE: NormRect = { x: 0, y: 0, w: 1, h: 1 };

type Datum = Pick<MaskProposal, "x" | "y" | "w" | "h">;
// How it stands in the frame of the list, and in that of an export.
type Picture = { name: string; time: TimeRange; inList: MediaItem; inExport: MediaItem; size: PixelSize };

const isWithin = ({ start_ns: start, end_ns: end }: TimeRange, at: number) => start <= at && at < end;

function common(one: TimeRange, other: TimeRange): TimeRange | null {
    const start_ns = Math.max(one.start_ns, other.start_ns);
    const end_ns = Math.min(one.end_ns, other.end_ns);
    return start_ns < end_ns ? { start_ns, end_ns } : null;
}

function placeOf({ x, y, w, h }: Datum, at: number): NormRect {
    return { x: valueAt(x, at, 0), y: valueAt(y, at, 0), w: valueAt(w, at, 0), h: valueAt(h, at, 0) };
}

// The keys of the proposal may be that much earlier than the mask.
function maskItem(
    proposal: MaskProposal,
    time: TimeRange,
    rectAt: (at: number) => NormRect,
    shift: number,
): EdlItem {
    const { start_ns: start, end_ns: end } = time;
    const between = proposal.x.map(({ at_ns }) => at_ns + shift).filter((at) => start < at && at < end);
    // At its end something else may be shown already.
    const rects = [start, ...between, end].map((at) => ({ at, rect: rectAt(Math.min(at, end - 1)) }));
    const keys = (side: keyof NormRect): Keyframe[] =>
        rects.map(({ at, rect }) => ({ at_ns: at, value: rect[side], easing: "LINEAR" }));
    return newItem(time, {
        type: "MASK",
        effect: proposal.effect,
        x: keys("x"),
        y: keys("y"),
        w: keys("w"),
        h: keys("h"),
        strength: 1,
        needs_manual_review: true,
        privacy_finding_id: proposal.finding_id,
        // A presenter who stands before it isn't hidden.
        track_id: proposal.track_id,
    });
}

// The pictures that are shown, the uppermost last.
export function picturesOf(
    list: EditDecisionList,
    session: RecordingSession,
    frame: PixelSize = list,
): Picture[] {
    const [before, after] = [list, frame].map((size) => layoutOf(size, screenOf(session)));
    return list.tracks
        .filter(({ kind, hidden }) => PICTURES.includes(kind) && !hidden)
        .flatMap(({ kind: trackKind, name, items }) =>
            items.flatMap(({ enabled, kind, timeline }) => {
                if (!enabled || kind.type !== "MEDIA") return [];
                const track = session.tracks.find(({ id }) => id === kind.track_id);
                if (!track?.width || !track.height) return [];
                const size = { width: track.width, height: track.height };
                return [
                    {
                        name,
                        time: timeline,
                        inList: kind,
                        inExport: laidOutAnew(kind, trackKind, size, before, after),
                        size,
                    },
                ];
            }),
        );
}

function overlap(one: NormRect, other: NormRect) {
    return (
        one.x < other.x + other.w &&
        other.x < one.x + one.w &&
        one.y < other.y + other.h &&
        other.y < one.y + one.h
    );
}

// One mask for each stretch of the recorded track that is used. What a crop leaves out is seen in no format.
export function masksFor(
    list: EditDecisionList,
    session: RecordingSession,
    proposal: MaskProposal,
): EdlItem[] {
    return picturesOf(list, session).flatMap(({ time, inList: media, size }) => {
        const used = media.track_id === proposal.track_id && common(media.source, proposal.range);
        if (!used) return [];
        const shift = time.start_ns - media.source.start_ns;
        const framed = framing(media, size, list);
        const moments = [used.start_ns, ...proposal.x.map(({ at_ns }) => at_ns), used.end_ns - 1];
        const isSeen = moments.some(
            (at) => isWithin(used, at) && overlap(placeOf(proposal, at), media.crop ?? WHOLE),
        );
        if (!isSeen) return [];
        const stretch = { start_ns: used.start_ns + shift, end_ns: used.end_ns + shift };
        const rectAt = (at: number) => toFrame(framed, placeOf(proposal, at - shift));
        return [maskItem(proposal, stretch, rectAt, shift)];
    });
}
