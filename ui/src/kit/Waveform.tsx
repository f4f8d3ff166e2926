import { useEffect, useRef } from "react";
import type { PlayerControl } from "./playerControl";
import { seekWithin } from "./seekWithin";
import "./player.css";

const MILLISECOND = 1_000_000;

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

type Props = Stretch & {
    label: string;
    // From 0 to 255, one for every bucket.
    peaks: ArrayLike<number>;
    bucketMs: number;
    player?: PlayerControl;
};

function draw(
    canvas: HTMLCanvasElement,
    { peaks, bucketMs, from, to }: Pick<Props, "peaks" | "bucketMs" | "from" | "to">,
) {
    const ratio = window.devicePixelRatio;
    const width = Math.round(canvas.clientWidth * ratio);
    const height = Math.round(canvas.clientHeight * ratio);
    const context = canvas.getContext("2d");
    if (!context || width === 0) return;
    canvas.width = width;
    canvas.height = height;
    context.fillStyle = getComputedStyle(canvas).color;
    const bucket = bucketMs * MILLISECOND;
    for (let x = 0; x < width; x++) {
        const first = Math.floor((from + ((to - from) * x) / width) / bucket);
        const last = Math.max(first + 1, Math.ceil((from + ((to - from) * (x + 1)) / width) / bucket));
        let peak = 0;
        for (let index = Math.max(0, first); index < Math.min(last, peaks.length); index++)
            peak = Math.max(peak, peaks[index]);
        const size = Math.max(ratio, (peak / 255) * height);
        if (first < peaks.length) context.fillRect(x, (height - size) / 2, 1, size);
    }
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
