import type { AudioProcessing } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { useAction } from "../../../hooks/useAction";
import { Button } from "../../../kit/Button";
import { Range } from "../../../kit/Field";
import { Switch } from "../../../kit/Toggle";
import type { InspectorProps } from "./props";

const percent = (value: number) => `${Math.round(value * 100)} %`;

// What holds for the whole piece.
export function PieceControls({ open, overview }: InspectorProps) {
    const { list, edit, replace, busy } = open;
    const { audio, burn_subtitles: isBurnt } = list;
    const setAudio = (change: Partial<AudioProcessing>) =>
        edit("Sonido de la pieza", (edl) => ({ ...edl, audio: { ...edl.audio, ...change } }), "audio");
    const zoom = useAction(() =>
        replace("Zoom automático", () => rpc("media.edl_auto_zoom", { edl_id: list.id })),
    );
    const subtitle = useAction(() =>
        replace("Generar subtítulos", () => rpc("media.edl_subtitles", { edl_id: list.id })),
    );
    const hasClicks = overview.session.tracks.some(({ kind }) => kind === "CLICKS");
    return (
        <fieldset className="inspector__controls" disabled={busy}>
            <legend className="sr-only">Pieza</legend>
            <Switch
                label="Subtítulos en la imagen"
                checked={isBurnt}
                onCheckedChange={(burn_subtitles) =>
                    edit("Subtítulos en la imagen", (edl) => ({ ...edl, burn_subtitles }))
                }
            />
            <Button
                size="sm"
                icon="text"
                busy={subtitle.busy}
                disabled={!overview.transcript_id}
                onClick={subtitle.run}
            >
                Generar subtítulos desde la transcripción
            </Button>
            {hasClicks && (
                <Button size="sm" icon="zoomIn" busy={zoom.busy} onClick={zoom.run}>
                    Zoom automático desde clics
                </Button>
            )}
            <Switch
                label="Igualar el volumen"
                checked={audio.normalize}
                onCheckedChange={(normalize) => setAudio({ normalize })}
            />
            {audio.normalize && (
                <Range
                    label="Volumen"
                    min={-24}
                    max={-12}
                    value={audio.target_lufs}
                    format={(value) => `${value} LUFS`}
                    onChange={(target_lufs) => setAudio({ target_lufs })}
                />
            )}
            <Switch
                label="Limitar los picos"
                checked={audio.limiter}
                onCheckedChange={(limiter) => setAudio({ limiter })}
            />
            <Range
                label="Reducción de ruido"
                min={0}
                max={1}
                step={0.05}
                value={audio.noise_reduction}
                format={(value) => (value === 0 ? "No" : percent(value))}
                onChange={(noise_reduction) => setAudio({ noise_reduction })}
            />
        </fieldset>
    );
}
