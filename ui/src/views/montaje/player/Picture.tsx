import { type CSSProperties, useEffect, useRef, useState } from "react";
import type { EditDecisionList, SessionOverview, TimeRange } from "../../../api/contracts";
import { useMethod } from "../../../hooks/useMethod";
import type { Action } from "../../../kit/action";
import { Button, ToolButton } from "../../../kit/Button";
import { formatDuration } from "../../../kit/format";
import { PlayerTime } from "../../../kit/Player";
import { usePlayerState } from "../../../kit/playerControl";
import { useCursor } from "../editing/cursor";
import type { OpenList } from "../editing/openList";
import { PICTURE } from "../inspector/handFocus";
import { findItem } from "../list/items";
import { MissingCopies } from "../MissingCopies";
import { useProcessing } from "../useProcessing";
import { comingSeconds, ExactRender } from "./ExactRender";
import { Handles } from "./Handles";
import { Painter } from "./Painter";
import type { PiecePlayer } from "./PiecePlayer";
import { Texts } from "./Texts";
import "./picture.css";

// More can't be seen, and takes longer.
const MOST_PIXELS = 960 * 540;

function Canvas({
    player,
    list,
    overview,
}: {
    player: PiecePlayer;
    list: EditDecisionList;
    overview: SessionOverview;
}) {
    const canvas = useRef<HTMLCanvasElement>(null);
    const { session } = overview;
    const clicks = useMethod("media.clicks", { session_id: session.id }, { changes: ["session"] }).data;
    const accent = useMethod("media.preview_palette", {}, { changes: ["brand_kit", "brand_profile"] }).data
        ?.accent;
    const { width, height } = list;

    useEffect(() => {
        const element = canvas.current;
        if (!element) return;
        const { media } = player;
        const texts = new Texts(() => media.repaint());
        const painter = new Painter(element, { session, clicks: clicks ?? [], accent: accent ?? "#F4C542" });
        media.onPicture = (moment) => {
            texts.follow(moment.list);
            // A zoom is framed on the whole picture.
            const selected = media.paused ? findItem(moment.list, useCursor.getState().selected) : null;
            painter.paint(moment, texts.events, selected?.item);
        };
        const forget = useCursor.subscribe((now, before) => {
            if (now.selected !== before.selected) media.repaint();
        });
        const resizing = new ResizeObserver(([{ contentRect }]) => {
            const wanted = contentRect.width * devicePixelRatio;
            const most = Math.sqrt((MOST_PIXELS * width) / height);
            const columns = Math.max(16, Math.round(Math.min(wanted, most, width)));
            Object.assign(element, {
                width: columns,
                height: Math.max(16, Math.round((columns * height) / width)),
            });
            media.repaint();
        });
        resizing.observe(element);
        return () => {
            resizing.disconnect();
            forget();
            media.onPicture = null;
        };
    }, [player, session, clicks, accent, width, height]);

    return <canvas ref={canvas} role="img" aria-label="Vista previa" />;
}

type Props = {
    open: OpenList;
    overview: SessionOverview;
    player: PiecePlayer;
    actions: { play: Action };
};

// What the piece looks like at the play head.
export function Picture({ open, overview, player, actions }: Props) {
    const { list } = open;
    const { isPlaying } = usePlayerState(player);
    const processing = useProcessing(overview);
    const [exact, setExact] = useState<TimeRange | null>(null);
    const shape = { "--ratio": list.width / list.height } as CSSProperties;
    return (
        <section className="picture" id={PICTURE} tabIndex={-1} aria-label="Imagen">
            <div className="picture__stage">
                {overview.derivatives?.preview ? (
                    <div className="picture__frame" style={shape}>
                        <Canvas player={player} list={list} overview={overview} />
                        <Handles open={open} player={player} />
                    </div>
                ) : (
                    <MissingCopies processing={processing} />
                )}
            </div>
            <div className="vm-toolbar picture__bar">
                <ToolButton
                    action={{
                        ...actions.play,
                        icon: isPlaying ? "pause" : "play",
                        label: isPlaying ? "Pausar" : "Reproducir",
                    }}
                />
                <span className="mono picture__time">
                    <PlayerTime player={player} tenths />{" "}
                    <span className="muted">/ {formatDuration(list.duration_ns, { tenths: true })}</span>
                </span>
                <Button
                    variant="ghost"
                    size="sm"
                    icon="clapper"
                    className="picture__exact"
                    onClick={() => {
                        player.pause();
                        setExact(comingSeconds(player.now, list.duration_ns));
                    }}
                >
                    Vista exacta del tramo
                </Button>
            </div>
            {exact && <ExactRender list={list} range={exact} onClose={() => setExact(null)} />}
        </section>
    );
}
