import { useEffect, useMemo, useRef } from "react";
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
                const share = (player.shownTime(now) - from) / (to - from);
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

// What can be heard with the player, which passes over the pauses.
function withoutSilence(peaks: Sound["peaks"], bucketMs: number, { pauses }: PlayerControl) {
    const isPaused = (time: number) => pauses.some(({ start, end }) => time >= start && time < end);
    return Array.from(peaks).filter((_, index) => !isPaused(index * bucketMs * 1_000_000));
}

// How loud a stretch of a recording is, at any width. Its times are those that the player shows.
export function Waveform({ label, peaks: recorded, bucketMs, from, to, player }: Props) {
    const canvas = useRef<HTMLCanvasElement>(null);
    const peaks = useMemo(
        () => (player?.pauses.length ? withoutSilence(recorded, bucketMs, player) : recorded),
        [recorded, bucketMs, player],
    );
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
