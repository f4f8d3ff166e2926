import { useQueries } from "@tanstack/react-query";
import { type RefObject, useEffect, useLayoutEffect, useMemo, useRef } from "react";
import type { SessionOverview } from "../../../api/contracts";
import { useMethod } from "../../../hooks/useMethod";
import { type PlayerControl, usePlayerState } from "../../../kit/playerControl";
import { useCursor } from "../editing/cursor";
import type { OpenList } from "../editing/openList";
import { wordGaps } from "../list/speech";
import { soundOf } from "../soundOf";
import { Board } from "./board";
import { Heads } from "./Heads";
import { heightOf, isMain, lanesOf, lanesWith } from "./lanes";
import { Thumbnails } from "./thumbnails";
import "./timeline.css";

type Props = {
    open: OpenList;
    overview: SessionOverview;
    player: PlayerControl;
    // Set while it is shown, for the keys that zoom.
    board: RefObject<Board | null>;
};

const none: never[] = [];

function useSounds({ derivatives }: SessionOverview) {
    const waveforms = derivatives?.waveforms ?? none;
    return useQueries({
        queries: derivatives ? waveforms.map((waveform) => soundOf(waveform, derivatives)) : none,
        combine: (results) => new Map(waveforms.map(({ track_id: id }, index) => [id, results[index].data])),
    });
}

export function Timeline({ open, overview, player, board }: Props) {
    const { derivatives, transcript_id: transcriptId, end_ns: recorded } = overview;
    const selected = useCursor((cursor) => cursor.selected);
    const from = useCursor((cursor) => cursor.markedFrom);
    const to = useCursor((cursor) => cursor.markedTo);
    const drawn = useCursor((cursor) => cursor.draft) ?? open.list;
    const sounds = useSounds(overview);
    const transcript = useMethod("store.transcript", transcriptId ? { id: transcriptId } : null, {
        changes: ["transcript"],
    });
    const gaps = useMemo(() => wordGaps(transcript.data?.segments ?? []), [transcript.data]);
    const settled = useMemo(() => lanesOf(open.list.tracks), [open.list.tracks]);
    const lanes = useMemo(() => lanesWith(settled, drawn.tracks), [settled, drawn.tracks]);
    const pictures = useMemo(
        () => new Thumbnails(derivatives, () => board.current?.paint()),
        [derivatives, board],
    );
    const { isPlaying } = usePlayerState(player);

    const scroller = useRef<HTMLDivElement>(null);
    const room = useRef<HTMLDivElement>(null);
    const picture = useRef<HTMLCanvasElement>(null);
    const ruler = useRef<HTMLCanvasElement>(null);
    const playHead = useRef<HTMLSpanElement>(null);

    // Tracks that come above them push picture and sound out of sight.
    const above = settled.find(({ track }) => isMain(track.kind))?.top ?? 0;
    const wasAbove = useRef(0);
    useLayoutEffect(() => {
        if (scroller.current) scroller.current.scrollTop += above - wasAbove.current;
        wasAbove.current = above;
    }, [above]);

    useEffect(() => {
        if (!scroller.current || !room.current || !picture.current || !ruler.current || !playHead.current)
            return;
        const made = new Board({
            scroller: scroller.current,
            room: room.current,
            lanes: picture.current,
            ruler: ruler.current,
            playHead: playHead.current,
        });
        board.current = made;
        return () => {
            made.stop();
            board.current = null;
        };
    }, [board]);

    useEffect(() => {
        board.current?.show({
            open,
            drawn,
            lanes,
            selected,
            marked: { from, to },
            player,
            recorded,
            gaps,
            soundOf: (id) => sounds.get(id),
            pictures,
        });
    });

    useEffect(
        () => player.follow((now) => board.current?.view.moveHead(now, isPlaying)),
        [player, isPlaying, board],
    );

    return (
        <div ref={scroller} className="timeline">
            <div ref={room} className="timeline__room">
                <div className="timeline__corner" />
                <canvas ref={ruler} className="timeline__ruler" aria-hidden />
                <Heads lanes={settled} open={open} heard={derivatives?.waveforms.at(0)?.track_id} />
                <canvas
                    ref={picture}
                    className="timeline__lanes"
                    style={{ height: heightOf(settled) }}
                    aria-hidden
                />
                <div className="timeline__over" aria-hidden>
                    <span ref={playHead} className="timeline__head" />
                </div>
            </div>
        </div>
    );
}
