import type { CutSuggestion, TimeRange } from "../../../api/contracts";
import { Button, IconButton } from "../../../kit/Button";
import { formatLength } from "../../../kit/format";
import type { PlayerControl } from "../../../kit/playerControl";
import { TimecodeField } from "../../../kit/TimecodeField";
import { FieldsOf } from "../../../kit/unread";
import { cutReasons } from "./cutNames";
import type { Cuts } from "./useCuts";

// In nanoseconds, as times are written: to the millisecond.
const SHORTEST = 1_000_000;

type Props = {
    chosen: { range: TimeRange; text: string } | null;
    cut: CutSuggestion | null;
    cuts: Cuts;
    player: PlayerControl | null;
    onCut: () => void;
    onClip: () => void;
    onClose: () => void;
};

// What can be done with the chosen words, or with the cut that was clicked last.
export function ChosenBar({ chosen, cut, cuts, player, onCut, onClip, onClose }: Props) {
    const range = chosen?.range ?? cut?.range;
    if (!range) return null;
    const edge = (name: keyof TimeRange, label: string) =>
        cut && (
            <TimecodeField
                label={label}
                value={cut.range[name]}
                min={name === "end_ns" ? cut.range.start_ns + SHORTEST : undefined}
                max={name === "start_ns" ? cut.range.end_ns - SHORTEST : undefined}
                onChange={(time) => cuts.update({ id: cut.id, range: { ...cut.range, [name]: time } })}
            />
        );
    return (
        <section className="transcript__chosen" aria-label={chosen ? "Palabras elegidas" : "Corte elegido"}>
            {chosen ? (
                <>
                    <p>
                        «{chosen.text}»{" "}
                        <span className="muted">{formatLength((range.end_ns - range.start_ns) / 1e9)}</span>
                    </p>
                    <Button icon="scissors" onClick={onCut}>
                        Cortar
                    </Button>
                    <Button icon="clapper" onClick={onClip}>
                        Crear clip
                    </Button>
                </>
            ) : (
                cut && (
                    <>
                        <p>
                            {cutReasons[cut.reason].one}
                            {cut.text && ` «${cut.text}»`}
                        </p>
                        <FieldsOf value={cut.id} key={cut.id}>
                            {edge("start_ns", "Inicio")}
                            {edge("end_ns", "Fin")}
                        </FieldsOf>
                        <Button decides icon={cut.accepted ? "undo" : "scissors"} onClick={onCut}>
                            {cut.accepted ? "Devolver" : "Quitar"}
                        </Button>
                        {cut.reason === "MANUAL" && (
                            <IconButton
                                icon="trash"
                                label="Olvidar el corte"
                                onClick={() => cuts.remove(cut)}
                            />
                        )}
                    </>
                )
            )}
            <IconButton
                icon="play"
                label="Escuchar"
                disabled={!player}
                onClick={() => player?.playRange({ start: range.start_ns, end: range.end_ns })}
            />
            <IconButton icon="x" label="Cerrar" shortcut="Esc" onClick={onClose} />
        </section>
    );
}
