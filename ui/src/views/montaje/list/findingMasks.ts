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
import { framing, type PixelSize, toFrame, toPicture } from "./framing";
import { newItem } from "./items";
import { valueAt } from "./keys";
import { laidOutAnew, layoutOf, screenOf } from "./layout";
import { zoomWindow } from "./windows";

// Masks for what was found in a picture. They lie in the frame of the list, and the finding lies in that of an export
// or of a recorded track.

const WHOLE: NormRect = { x: 0, y: 0, w: 1, h: 1 };

type Datum = Pick<MaskProposal, "x" | "y" | "w" | "h">;
// How it stands in the frame of the list, and in that of an export.
type Picture = { name: string; time: TimeRange; inList: MediaItem; inExport: MediaItem; size: PixelSize };
// Some of the time of the list, in which places are carried into its frame in one way.
type Stretch = TimeRange & { carry: (rect: NormRect) => NormRect };

const middleOf = ({ start_ns: start, end_ns: end }: TimeRange) => (start + end) / 2;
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
    shift = 0,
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

function uppermost(
    pictures: Picture[],
    look: "inList" | "inExport",
    at: number,
    { x, y }: Pick<NormRect, "x" | "y">,
) {
    return pictures.findLast((picture) => {
        const { time } = picture;
        const place = picture[look].placement ?? WHOLE;
        return (
            isWithin(time, at) &&
            place.x <= x &&
            x <= place.x + place.w &&
            place.y <= y &&
            y <= place.y + place.h
        );
    });
}

// How a picture stands in the frame of the list, and in that of the export.
function framings({ inList, inExport, size }: Picture, list: PixelSize, frame: PixelSize) {
    return [framing(inList, size, list), framing(inExport, size, frame)];
}

// Where something lies in the frame before a zoom enlarges a part of it. In another format, the middle of the zoom
// stays where it is on the picture.
function beforeZoom(
    list: EditDecisionList,
    pictures: Picture[],
    frame: PixelSize,
    rect: NormRect,
    at: number,
) {
    const zoom = list.tracks
        .filter(({ kind, hidden }) => kind === "OVERLAYS" && !hidden)
        .flatMap(({ items }) => items)
        .findLast(({ enabled, kind, timeline }) => enabled && kind.type === "ZOOM" && isWithin(timeline, at));
    if (zoom?.kind.type !== "ZOOM") return rect;
    const { scale, center_x, center_y } = zoom.kind;
    const center = { x: valueAt(center_x, at, 0.5), y: valueAt(center_y, at, 0.5) };
    const picture = uppermost(pictures, "inList", at, center);
    const [before, after] = picture ? framings(picture, list, frame) : [];
    const moved = before ? toFrame(after, toPicture(before, { ...center, w: 0, h: 0 })) : center;
    const held = (value: number): Keyframe[] => [{ at_ns: at, value, easing: "HOLD" }];
    const seen = zoomWindow({ scale, center_x: held(moved.x), center_y: held(moved.y) }, at);
    return {
        x: seen.x + rect.x * seen.w,
        y: seen.y + rect.y * seen.h,
        w: rect.w * seen.w,
        h: rect.h * seen.h,
    };
}

// For what an export showed: one mask for each stretch in which the same part of a picture lies under it.
export function masksForExport(
    list: EditDecisionList,
    session: RecordingSession,
    proposal: MaskProposal,
): EdlItem[] {
    const time = common(proposal.range, { start_ns: 0, end_ns: list.duration_ns });
    if (!time) return [];
    const { frame_width: width, frame_height: height } = proposal;
    const frame = width && height ? { width, height } : list;
    const pictures = picturesOf(list, session, frame);
    const seenAt = (at: number) => beforeZoom(list, pictures, frame, placeOf(proposal, at), at);
    const edges = pictures.flatMap((picture) => [picture.time.start_ns, picture.time.end_ns]);
    const limits = [
        time.start_ns,
        ...edges.filter((at) => time.start_ns < at && at < time.end_ns),
        time.end_ns,
    ];
    const stretches: Stretch[] = [];
    const inOrder = [...new Set(limits)].sort((one, other) => one - other);
    for (const [index, end_ns] of inOrder.slice(1).entries()) {
        const start_ns = inOrder[index];
        const at = middleOf({ start_ns, end_ns });
        const { x, y, w, h } = seenAt(at);
        const picture = uppermost(pictures, "inExport", at, { x: x + w / 2, y: y + h / 2 });
        const [inList, inExport] = picture ? framings(picture, list, frame) : [];
        const carry = (rect: NormRect) => (inList ? toFrame(inList, toPicture(inExport, rect)) : rect);
        const last = stretches.at(-1);
        if (last && isAlike(last.carry(WHOLE), carry(WHOLE))) last.end_ns = end_ns;
        else stretches.push({ start_ns, end_ns, carry });
    }
    return stretches.map((stretch) => maskItem(proposal, stretch, (at) => stretch.carry(seenAt(at))));
}

function isAlike(one: NormRect, other: NormRect) {
    return (["x", "y", "w", "h"] as const).every((side) => Math.abs(one[side] - other[side]) < 1e-6);
}

function overlap(one: NormRect, other: NormRect) {
    return (
        one.x < other.x + other.w &&
        other.x < one.x + one.w &&
        one.y < other.y + other.h &&
        other.y < one.y + one.h
    );
}

// For what a recorded track shows: one mask for each stretch of it that is used. What a crop leaves out is seen in no
// format.
export function masksForRecording(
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

type Seen = { track_id: string; range: TimeRange; rect: NormRect };

// When the piece shows what was seen in a recorded track.
export function usesOf(list: EditDecisionList, { track_id: track, range, rect }: Seen): TimeRange[] {
    return list.tracks
        .filter(({ kind, hidden }) => PICTURES.includes(kind) && !hidden)
        .flatMap(({ items }) => items)
        .flatMap(({ enabled, kind, timeline }) => {
            if (!enabled || kind.type !== "MEDIA" || kind.track_id !== track) return [];
            const used = overlap(rect, kind.crop ?? WHOLE) && common(kind.source, range);
            if (!used) return [];
            const shift = timeline.start_ns - kind.source.start_ns;
            return [{ start_ns: used.start_ns + shift, end_ns: used.end_ns + shift }];
        })
        .sort((one, other) => one.start_ns - other.start_ns);
}

// Whether masks for the finding last as long as that, one after the other.
export function isMasked(
    list: EditDecisionList,
    finding: string,
    { start_ns: start, end_ns: end }: TimeRange,
) {
    const times = list.tracks
        .filter(({ hidden }) => !hidden)
        .flatMap(({ items }) => items)
        .filter(
            ({ enabled, kind }) =>
                enabled &&
                kind.type === "MASK" &&
                (kind.privacy_finding_id === finding || kind.more_finding_ids?.includes(finding)),
        )
        .map(({ timeline }) => timeline)
        .sort((one, other) => one.start_ns - other.start_ns);
    let covered = start;
    for (const time of times) if (time.start_ns <= covered) covered = Math.max(covered, time.end_ns);
    return covered >= end && times.length > 0;
}
