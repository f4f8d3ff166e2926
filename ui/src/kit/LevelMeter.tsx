import type { CSSProperties } from "react";
import "./player.css";

const QUIETEST = -60;

type Props = {
    label: string;
    // In decibels below full scale; nothing while there is no sound to measure.
    level: number | null;
    peak?: number | null;
    isClipping?: boolean;
};

const share = (decibels: number | null) =>
    decibels === null ? 0 : Math.min(1, Math.max(0, 1 - decibels / QUIETEST));

export function LevelMeter({ label, level, peak = level, isClipping }: Props) {
    // What saturates is the peak, so that is the figure to watch.
    const text = peak === null ? "sin señal" : `${peak.toFixed(0).replace("-", "−")} dB`;
    return (
        <div
            className="vm-level"
            role="meter"
            aria-label={label}
            aria-valuemin={QUIETEST}
            aria-valuemax={0}
            aria-valuenow={level === null ? QUIETEST : Math.round(Math.max(QUIETEST, level))}
            aria-valuetext={isClipping ? `${text}, satura` : text}
            data-clipping={isClipping || undefined}
        >
            <span>
                <span className="vm-level__rest" style={{ "--share": share(level) } as CSSProperties} />
                <span className="vm-level__peak" style={{ "--share": share(peak) } as CSSProperties} />
            </span>
            <span className="mono">{isClipping ? "satura" : text}</span>
        </div>
    );
}
