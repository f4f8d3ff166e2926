import type { PointerEvent } from "react";
import type { PlayerControl } from "./playerControl";

// Lets the pointer move the player over an element that shows a stretch of a recording, in
// the times that the player shows.
export function seekWithin(player: PlayerControl | undefined, from: number, to: number) {
    function seek(event: PointerEvent<HTMLElement>) {
        if (!player || !event.currentTarget.hasPointerCapture(event.pointerId)) return;
        const { left, width } = event.currentTarget.getBoundingClientRect();
        player.seek(player.momentOf(from + ((event.clientX - left) / width) * (to - from)));
    }
    return {
        onPointerDown: (event: PointerEvent<HTMLElement>) => {
            event.currentTarget.setPointerCapture(event.pointerId);
            seek(event);
        },
        onPointerMove: seek,
    };
}
