import { type PointerEvent, useEffect, useRef } from "react";
import type { EditDecisionList, NormRect } from "../../../api/contracts";
import { Corners } from "../../../features/frame/Corners";
import { type Corner, dragged } from "../../../features/frame/dragged";
import { followPointer } from "../../../features/frame/followPointer";
import { usePlayerState } from "../../../kit/playerControl";
import { useCursor } from "../editing/cursor";
import type { OpenList } from "../editing/openList";
import { zoomWindow } from "../list/windows";
import { type Framable, framableOf } from "./handles";
import type { PiecePlayer } from "./PiecePlayer";

const WHOLE: NormRect = { x: 0, y: 0, w: 1, h: 1 };

// The part of the frame that is seen on the picture at a time. A zoom that is being framed lets all of it be seen.
function seenAt(list: EditDecisionList, time: number, { isWindow }: Framable): NormRect {
    if (isWindow) return WHOLE;
    const zoom = list.tracks
        .filter(({ kind, hidden }) => kind === "OVERLAYS" && !hidden)
        .flatMap(({ items }) => items)
        .findLast(
            ({ enabled, kind, timeline }) =>
                enabled && kind.type === "ZOOM" && timeline.start_ns <= time && time < timeline.end_ns,
        );
    return zoom?.kind.type === "ZOOM" ? zoomWindow(zoom.kind, time) : WHOLE;
}

// What can be dragged on the picture of the item that is selected. All of it has fields in the inspector too.
export function Handles({ open, player }: { open: OpenList; player: PiecePlayer }) {
    const box = useRef<HTMLDivElement>(null);
    const { isPlaying } = usePlayerState(player);
    const id = useCursor((cursor) => cursor.selected);
    const onlyThis = useCursor((cursor) => cursor.onlyThis);
    const draft = useCursor((cursor) => cursor.draft);
    const list = draft ?? open.list;
    const framable = isPlaying || open.busy ? null : framableOf(list, id, onlyThis);
    const timeline = list.tracks.flatMap(({ items }) => items).find((item) => item.id === id)?.timeline;

    useEffect(() => {
        if (!framable || !timeline) return;
        return player.follow((now) => {
            const element = box.current;
            if (!element) return;
            const rect = framable.rectAt(now);
            const seen = seenAt(list, now, framable);
            const place = { left: (rect.x - seen.x) / seen.w, top: (rect.y - seen.y) / seen.h };
            const size = { width: rect.w / seen.w, height: rect.h / seen.h };
            for (const [side, part] of Object.entries({ ...place, ...size }))
                element.style.setProperty(side, `${part * 100}%`);
            element.hidden = now < timeline.start_ns || now >= timeline.end_ns;
        });
    });

    function drag(event: PointerEvent, corner: Corner | null) {
        const frame = box.current?.parentElement;
        if (!frame || !framable || event.button !== 0) return;
        const time = player.now;
        const before = open.list;
        const rect = framable.rectAt(time);
        const seen = seenAt(before, time, framable);
        let change: ((edl: EditDecisionList) => EditDecisionList) | null = null;
        followPointer(event, frame, {
            onMove({ x, y }) {
                const by = { x: x * seen.w, y: y * seen.h };
                const moved = dragged(rect, corner, by, { isWindow: framable.isWindow });
                change = (edl) => framable.change(edl, time, moved);
                useCursor.setState({ draft: change(before) });
            },
            onEnd(isKept) {
                useCursor.setState({ draft: null });
                if (isKept && change) open.edit(framable.label, change);
            },
        });
    }

    if (!framable) return null;
    return (
        <div ref={box} className="frame-handles" aria-hidden onPointerDown={(event) => drag(event, null)}>
            <Corners onPointerDown={drag} />
        </div>
    );
}
