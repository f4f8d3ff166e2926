import type { AudioProcessing, EditDecisionList } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { Button } from "../../../kit/Button";
import { Range, Select } from "../../../kit/Field";
import { Switch } from "../../../kit/Toggle";
import { optionsOf } from "../../../labels/codes";
import { tellStep } from "../editing/useStepNotice";
import { type Fit, fitNames, fitOfPiece, withFit } from "../list/fit";
import type { InspectorProps } from "./props";
import { SubtitleLook } from "./TextControls";

const percent = (value: number) => `${Math.round(value * 100)} %`;

const subtitlesOf = ({ tracks }: EditDecisionList) =>
    tracks.flatMap(({ items }) => items).filter(({ kind }) => kind.type === "SUBTITLE").length;

// What holds for the whole piece.
export function PieceControls({ open, overview }: InspectorProps) {
    const { list, edit, replace, busy } = open;
    const { audio, burn_subtitles: isBurnt } = list;
    const setAudio = (change: Partial<AudioProcessing>) =>
        edit("Sonido de la pieza", (edl) => ({ ...edl, audio: { ...edl.audio, ...change } }), "audio");
    const zoom = useAction(() =>
        replace("Zoom automático", () => rpc("media.edl_auto_zoom", { edl_id: list.id })),
    );
    const subtitle = useAction(async () => {
        const replaced = subtitlesOf(list);
        const step = await replace("Generar subtítulos", () =>
            rpc("media.edl_subtitles", { edl_id: list.id }),
        );
        if (step === null) return notify.info("Los subtítulos ya eran estos");
        tellStep({
            step,
            title: "Subtítulos generados",
            body:
                replaced > 0
                    ? `${replaced === 1 ? "Sustituyen al que había" : `Sustituyen a los ${replaced} que había`}, con lo que se hubiera corregido en ellos.`
                    : undefined,
        });
    });
    const fit = fitOfPiece(list, overview.session);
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
            <SubtitleLook />
            <Button
                size="sm"
                icon="text"
                busy={subtitle.busy}
                disabled={!overview.transcript_id}
                onClick={subtitle.run}
            >
                Generar subtítulos desde la transcripción
            </Button>
            {fit && (
                <Select
                    label="Imágenes que no tienen la forma del formato"
                    options={optionsOf(fitNames)}
                    value={fit}
                    onChange={({ target }) =>
                        edit("Encuadre de la pieza", (edl) =>
                            withFit(edl, overview.session, target.value as Fit),
                        )
                    }
                />
            )}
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
