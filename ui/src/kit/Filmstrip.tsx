import { useEffect, useRef, useState } from "react";
import type { PlayerControl } from "./playerControl";
import { seekWithin } from "./seekWithin";
import { Playhead } from "./Waveform";
import "./player.css";

type Props = {
    label: string;
    // What the strip shows, in nanoseconds like every time here, and as the player shows them.
    from: number;
    to: number;
    // Each picture stands for a stretch of this length.
    interval: number;
    count: number;
    urlOf: (index: number) => string;
    // Width through height.
    aspect?: number;
    player?: PlayerControl;
};

// Pictures of a stretch of a recording side by side, as many as there is room for.
export function Filmstrip({ label, from, to, interval, count, urlOf, aspect = 16 / 9, player }: Props) {
    const strip = useRef<HTMLDivElement>(null);
    const [places, setPlaces] = useState(0);
    useEffect(() => {
        const element = strip.current;
        if (!element) return;
        const measure = () => setPlaces(Math.ceil(element.clientWidth / (element.clientHeight * aspect)));
        const size = new ResizeObserver(measure);
        size.observe(element);
        measure();
        return () => size.disconnect();
    }, [aspect]);

    // By the moment in the middle of each place.
    const shown = Array.from({ length: count > 0 ? places : 0 }, (_, place) => {
        const shown = from + ((to - from) * (place + 0.5)) / places;
        const moment = player?.momentOf(shown) ?? shown;
        return Math.min(count - 1, Math.max(0, Math.floor(moment / interval)));
    });
    return (
        // Whoever works with the keyboard moves with the player's own controls.
        <div ref={strip} className="vm-film" role="img" aria-label={label} {...seekWithin(player, from, to)}>
            {shown.map((index, place) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a place stays where it is and changes its picture
                <img key={place} src={urlOf(index)} alt="" draggable={false} />
            ))}
            {player && <Playhead {...{ player, from, to }} />}
        </div>
    );
}
