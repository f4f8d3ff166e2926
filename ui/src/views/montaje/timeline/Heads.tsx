import { memo } from "react";
import type { EdlTrack } from "../../../api/contracts";
import { IconButton } from "../../../kit/Button";
import { Icon } from "../../../kit/Icon";
import { tooltip } from "../../../kit/Tooltip";
import type { OpenList } from "../editing/openList";
import type { Lane } from "./lanes";

type Switch = "muted" | "hidden" | "locked";

const labels: Record<Switch, { on: string; off: string }> = {
    muted: { on: "Silenciar", off: "Activar el sonido de" },
    hidden: { on: "Ocultar", off: "Mostrar" },
    locked: { on: "Bloquear", off: "Desbloquear" },
};

const icons = {
    muted: { on: "volumeOff", off: "volume" },
    hidden: { on: "eyeOff", off: "eye" },
    locked: { on: "lock", off: "lockOpen" },
} as const;

function switchesOf({ kind }: EdlTrack): Switch[] {
    if (kind === "AUDIO") return ["muted", "locked"];
    return kind === "MARKERS" ? ["locked"] : ["hidden", "locked"];
}

type Props = {
    lanes: Lane[];
    open: OpenList;
    // The recorded track that the preview lets us hear.
    heard: string | undefined;
};

// The names of the lanes, with what can be switched on and off for a whole track. Dragging changes none of it.
export const Heads = memo(function Heads({ lanes, open, heard }: Props) {
    const change = (track: EdlTrack, name: Switch) =>
        open.edit(`${labels[name][track[name] ? "off" : "on"]} pista`, (edl) => ({
            ...edl,
            tracks: edl.tracks.map((other) =>
                other.id === track.id ? { ...other, [name]: !track[name] } : other,
            ),
        }));
    const isUnheard = ({ kind, items }: EdlTrack) =>
        kind === "AUDIO" &&
        heard !== undefined &&
        items.every((item) => item.kind.type !== "MEDIA" || item.kind.track_id !== heard);

    return (
        <ul className="timeline__heads">
            {lanes.map(({ track, top, height }) => (
                <li key={track.id} style={{ top, height }}>
                    <span className="timeline__name" title={track.name}>
                        {track.name}
                    </span>
                    {isUnheard(track) && (
                        <span {...tooltip("Solo se oye en la vista exacta y al exportar")}>
                            <Icon
                                name="info"
                                size={14}
                                label="Solo se oye en la vista exacta y al exportar"
                            />
                        </span>
                    )}
                    {switchesOf(track).map((name) => (
                        <IconButton
                            key={name}
                            size="sm"
                            icon={icons[name][track[name] ? "on" : "off"]}
                            label={`${labels[name][track[name] ? "off" : "on"]} «${track.name}»`}
                            aria-pressed={track[name]}
                            disabled={open.busy}
                            onClick={() => change(track, name)}
                        />
                    ))}
                </li>
            ))}
        </ul>
    );
});
