import type { EditDecisionList, EdlItem, MaskItem, TimeRange } from "../../../api/contracts";
import { valueAt } from "./keys";

type List = Pick<EditDecisionList, "tracks">;

// The masks that hide one thing: cuts and other pictures divide them, but it is looked at once.
export type MaskGroup = { id: string; items: EdlItem[]; kind: MaskItem; isSeen: boolean };

// A mask that was drawn by hand and cut apart goes on where the last part has ended.
function goesOn({ timeline, kind }: EdlItem, next: EdlItem) {
    const at = timeline.end_ns;
    if (kind.type !== "MASK" || next.kind.type !== "MASK" || next.timeline.start_ns !== at) return false;
    const [one, other] = [kind, next.kind];
    return (
        one.effect === other.effect &&
        (["x", "y", "w", "h"] as const).every(
            (side) => Math.abs(valueAt(one[side], at, 0) - valueAt(other[side], at, 0)) < 1e-3,
        )
    );
}

export function maskGroups({ tracks }: List): MaskGroup[] {
    const groups = new Map<string, EdlItem[]>();
    for (const { items } of tracks) {
        let byHand: [string, EdlItem] | null = null;
        for (const item of items) {
            if (!item.enabled || item.kind.type !== "MASK") continue;
            const finding = item.kind.privacy_finding_id;
            const id: string = finding ?? (byHand && goesOn(byHand[1], item) ? byHand[0] : item.id);
            if (!finding) byHand = [id, item];
            groups.set(id, [...(groups.get(id) ?? []), item]);
        }
    }
    return [...groups]
        .map(([id, items]) => ({
            id,
            items,
            kind: items[0].kind as MaskItem,
            isSeen: items.every(({ kind }) => kind.type === "MASK" && !kind.needs_manual_review),
        }))
        .toSorted((one, other) => one.items[0].timeline.start_ns - other.items[0].timeline.start_ns);
}

export function withSeen<Edited extends List>(edl: Edited, groups: MaskGroup[], isSeen: boolean): Edited {
    const ids = new Set(groups.flatMap(({ items }) => items.map(({ id }) => id)));
    return {
        ...edl,
        tracks: edl.tracks.map((track) => ({
            ...track,
            items: track.items.map((item) =>
                ids.has(item.id) && item.kind.type === "MASK"
                    ? { ...item, kind: { ...item.kind, needs_manual_review: !isSeen } }
                    : item,
            ),
        })),
    };
}

// Its time in the piece, where parts that follow each other are one.
export function timesOf({ items }: MaskGroup): TimeRange[] {
    const times: TimeRange[] = [];
    for (const { timeline } of items.toSorted((a, b) => a.timeline.start_ns - b.timeline.start_ns)) {
        const last = times.at(-1);
        if (last && last.end_ns >= timeline.start_ns) last.end_ns = Math.max(last.end_ns, timeline.end_ns);
        else times.push({ ...timeline });
    }
    return times;
}
