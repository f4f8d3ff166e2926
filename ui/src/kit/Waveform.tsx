import { useEffect, useRef } from "react";
import { paintPeaks, type Sound } from "./paintPeaks";
import type { PlayerControl } from "./playerControl";
import { seekWithin } from "./seekWithin";
import "./player.css";

type Stretch = { from: number; to: number };

// The line that shows where the player is in a stretch of a recording. Its parent is as wide as the stretch.
export function Playhead({ player, from, to }: Stretch & { player: PlayerControl }) {
    const line = useRef<HTMLSpanElement>(null);
    useEffect(
        () =>
            player.follow((now) => {
                const element = line.current;
                if (!element) return;
                const share = (now - from) / (to - from);
                element.hidden = !(share >= 0 && share <= 1);
                element.style.translate = `${share * (element.parentElement?.clientWidth ?? 0)}px`;
            }),
        [player, from, to],
    );
    return <span ref={line} className="vm-playhead" hidden />;
}

type Props = Stretch & Sound & { label: string; player?: PlayerControl };

function draw(canvas: HTMLCanvasElement, sound: Sound & Stretch) {
    const ratio = window.devicePixelRatio;
    const width = Math.round(canvas.clientWidth * ratio);
    const height = Math.round(canvas.clientHeight * ratio);
    const context = canvas.getContext("2d");
    if (!context || width === 0) return;
    canvas.width = width;
    canvas.height = height;
    context.fillStyle = getComputedStyle(canvas).color;
    paintPeaks(context, { x: 0, y: 0, width, height, least: ratio }, sound);
}

// How loud a stretch of a recording is, at any width.
export function Waveform({ label, peaks, bucketMs, from, to, player }: Props) {
    const canvas = useRef<HTMLCanvasElement>(null);
    useEffect(() => {
        const element = canvas.current;
        if (!element) return;
        const drawNow = () => draw(element, { peaks, bucketMs, from, to });
        const size = new ResizeObserver(drawNow);
        size.observe(element);
        drawNow();
        return () => size.disconnect();
    }, [peaks, bucketMs, from, to]);

    return (
        // Whoever works with the keyboard moves with the player's own controls.
        <div className="vm-wave" role="img" aria-label={label} {...seekWithin(player, from, to)}>
            <canvas ref={canvas} />
            {player && <Playhead {...{ player, from, to }} />}
        </div>
    );
}
