import { useEffect, useState } from "react";
import type { SessionOverview } from "../../../api/contracts";
import { useCursor } from "../editing/cursor";
import type { OpenList } from "../editing/openList";
import { PiecePlayer } from "./PiecePlayer";

// Plays the open list, and what it becomes while something is dragged.
export function usePiecePlayer({ list }: Pick<OpenList, "list">, { derivatives }: SessionOverview) {
    const [player] = useState(() => new PiecePlayer());
    const { media } = player;
    useEffect(() => {
        player.frame = 1e9 / list.fps;
    }, [player, list.fps]);
    useEffect(() => media.setCopies(derivatives), [media, derivatives]);
    useEffect(() => {
        const follow = () => media.setList(useCursor.getState().draft ?? list);
        follow();
        return useCursor.subscribe((now, before) => {
            if (now.draft !== before.draft) follow();
            if (now.shown !== before.shown) media.peek(now.shown);
        });
    }, [media, list]);
    useEffect(() => () => media.rest(), [media]);
    return player;
}
