import type { BoundCommand } from "../../hooks/commands";
import { shownKeys } from "../../kit/action";
import { Button } from "../../kit/Button";
import { Range } from "../../kit/Field";
import { Keys } from "../../kit/Key";
import { Notice } from "../../kit/Notice";
import { Segmented } from "../../kit/Segmented";
import { Terms } from "../../kit/Terms";
import { Switch } from "../../kit/Toggle";
import { limits, type PrompterSettings } from "./prompterSettings";
import { lengthOf, titleOf } from "./Shelf";
import type { Scripts } from "./useScripts";
import type { Voice } from "./useVoice";

const modes: { value: PrompterSettings["mode"]; label: string }[] = [
    { value: "fixed", label: "Velocidad fija" },
    { value: "voice", label: "Por voz (local)" },
];

type Props = {
    scripts: Scripts;
    settings: PrompterSettings;
    voice: Voice;
    isReading: boolean;
    commands: Record<string, BoundCommand>;
    onChange: (part: Partial<PrompterSettings>) => void;
    onMode: (mode: PrompterSettings["mode"]) => void;
    onRewind: (() => void) | null;
};

export function PrompterTab({
    scripts,
    settings,
    voice,
    isReading,
    commands,
    onChange,
    onMode,
    onRewind,
}: Props) {
    const { script, text, queue } = scripts;
    const { mode, wpm, fontPx, opacity, widthPct, mirror } = settings;
    const words = text?.wordCount ?? 0;
    const summary = script && scripts.find(script.id);
    const length = summary && lengthOf(summary);
    return (
        <div className="vm-stack">
            {script ? (
                <Terms
                    items={[
                        ["Guion", titleOf(script)],
                        ["Lectura estimada", length ?? "—"],
                    ]}
                />
            ) : (
                <Notice
                    title="Sin guion: improvisación"
                    body="Elige un guion del estante para verlo aquí, o usa la pestaña Notas como chuleta."
                />
            )}
            <div className="vm-stack">
                <Segmented
                    label="Modo de avance del teleprompter"
                    options={modes}
                    value={mode}
                    onChange={onMode}
                />
                {mode === "voice" && (
                    <p className="vm-field__hint">
                        El seguimiento por voz usa el modelo de transcripción descargado, sin conexión. Se
                        activa al grabar.
                    </p>
                )}
                {voice.notice && <Notice tone="warn" {...voice.notice} />}
                {voice.word !== null && (
                    <p>{`Siguiendo tu voz · palabra ${Math.min(voice.word + 1, words)} de ${words}`}</p>
                )}
            </div>
            <div className="vm-row">
                <Button
                    icon={isReading ? "pause" : "play"}
                    disabled={commands.run.disabled}
                    onClick={() => void commands.run.run()}
                >
                    {isReading ? "Detener texto" : "Avanzar texto"}
                </Button>
                <Button icon="arrowLeft" disabled={!onRewind} onClick={() => onRewind?.()}>
                    Al principio
                </Button>
                {queue.ids.length > 1 && (
                    <Button icon="arrowRight" onClick={() => void commands.nextScript.run()}>
                        Siguiente guion de la cola
                    </Button>
                )}
            </div>
            <Range
                label="Velocidad"
                {...limits.wpm}
                value={wpm}
                format={(value) => `${value} palabras/min`}
                onChange={(value) => onChange({ wpm: value })}
            />
            <Range
                label="Tamaño del texto"
                {...limits.fontPx}
                value={fontPx}
                format={(value) => `${value} px`}
                onChange={(value) => onChange({ fontPx: value })}
            />
            <Range
                label="Opacidad del fondo"
                min={0}
                max={100}
                step={5}
                value={Math.round(opacity * 100)}
                format={(value) => `${value} %`}
                onChange={(value) => onChange({ opacity: value / 100 })}
            />
            <Range
                label="Ancho de la columna"
                {...limits.widthPct}
                value={widthPct}
                format={(value) => `${value} % · márgenes del ${Math.round((100 - value) / 2)} %`}
                onChange={(value) => onChange({ widthPct: value })}
            />
            <Switch
                label="Modo espejo"
                description="Para leer a través de un cristal reflectante delante de la cámara."
                checked={mirror}
                onCheckedChange={(checked) => onChange({ mirror: checked })}
            />
            <p className="vm-field__hint">
                El texto se coloca arriba y centrado, junto a la lente. La aplicación no puede mover la lente:
                acerca la ventana a la cámara física.
            </p>
            <section>
                <h2>Atajos de teclado</h2>
                <Terms
                    items={Object.values(commands).map(({ label, keys }) => [
                        label,
                        <Keys key={label}>{shownKeys(keys) ?? ""}</Keys>,
                    ])}
                />
            </section>
        </div>
    );
}
