import type { Ref } from "react";
import type {
    CandidateStatus,
    ClipCandidate,
    ClipScores,
    TimeRange,
    TranscriptSegment,
} from "../../../api/contracts";
import { type Arguments, rpc } from "../../../api/rpc";
import { useAction } from "../../../hooks/useAction";
import { useSavedValue } from "../../../hooks/useSavedValue";
import { Badge, type BadgeTone } from "../../../kit/Badge";
import { Button, IconButton } from "../../../kit/Button";
import { formatLength } from "../../../kit/format";
import { Icon } from "../../../kit/Icon";
import { Notice } from "../../../kit/Notice";
import { ParsedField } from "../../../kit/ParsedField";
import type { PlayerControl } from "../../../kit/playerControl";
import { say } from "../../../kit/say";
import { Checkbox } from "../../../kit/Toggle";
import { FieldsOf } from "../../../kit/unread";
import { useClock } from "../clock";
import { type Edge, lengthWithout, movedEdge, sentencesAround } from "./edges";

const statuses: Record<CandidateStatus, { label: string; tone: BadgeTone }> = {
    PROPOSED: { label: "Propuesta", tone: "outline" },
    EDITED: { label: "Editada", tone: "outline" },
    ACCEPTED: { label: "Aceptada", tone: "ok" },
    REJECTED: { label: "Rechazada", tone: "neutral" },
    MERGED: { label: "Unida a otra", tone: "neutral" },
};

const scores: Record<keyof ClipScores, string> = {
    hook: "Interés / gancho",
    educational_value: "Valor educativo",
    rigor: "Rigor",
    narrative_autonomy: "Autonomía narrativa",
};

function Verdict({ editorial_safety: { passed, issues }, source_text: text }: ClipCandidate) {
    if (issues.length === 0 && !text.trim())
        return (
            <p className="clip__safe">
                <Icon name="info" size={14} /> No se sabe si falta algo: no hay texto de este tramo. Escúchalo
                entero.
            </p>
        );
    if (issues.length === 0)
        return (
            <p className="clip__safe">
                <Icon name="shieldCheck" size={14} /> No se ha notado que falte nada. Lee también la frase de
                antes y la de después.
            </p>
        );
    return (
        <Notice
            tone={passed ? "warn" : "block"}
            role="none"
            title={passed ? "Revísalo antes de usarlo" : "No se puede usar así: cambiaría lo que dijiste"}
            body={issues
                .toSorted((one, other) => Number(other.blocking) - Number(one.blocking))
                .map(({ rule, message, range }) => (
                    <span className="clip__issue" key={`${rule} ${range?.start_ns}`}>
                        {message}
                    </span>
                ))}
        />
    );
}

function Scores({ clip }: { clip: ClipCandidate }) {
    const all = [
        ...Object.entries(scores).map(([name, label]) => ({
            label,
            value: clip.scores[name as keyof ClipScores],
        })),
        { label: "Confianza", value: clip.confidence * 100 },
    ];
    return (
        <dl className="clip__scores">
            {all.map(({ label, value }) => (
                <div key={label} style={{ "--share": value / 100 } as React.CSSProperties}>
                    <dt>{label}</dt>
                    <dd>{Math.round(value)}</dd>
                </div>
            ))}
        </dl>
    );
}

type Props = {
    ref?: Ref<HTMLElement>;
    clip: ClipCandidate;
    sentences: TranscriptSegment[];
    // What was cut out of the recording.
    cuts: TimeRange[];
    player: PlayerControl | null;
    isChosen: boolean;
    onChoose: (isChosen: boolean) => void;
    onCreate: () => void;
};

export function ClipCard({ ref, clip, sentences, cuts, player, isChosen, onChoose, onCreate }: Props) {
    const { id, title, range, status, editorial_safety: safety } = clip;
    const change = useAction(async (what: Omit<Arguments<"analysis.candidate_update">, "id">) => {
        await rpc("analysis.candidate_update", { id, ...what });
        if (what.status) say(`«${title}»: ${statuses[what.status].label}`);
    });
    const saved = useSavedValue(`clip ${id} título`, title, (next) =>
        rpc("analysis.candidate_update", { id, title: next }),
    );
    const clock = useClock();
    const { before, after } = sentencesAround(range, sentences);

    function edge(name: Edge, direction: 1 | -1, label: string) {
        const moved = movedEdge(range, name, direction, sentences);
        return (
            <IconButton
                size="sm"
                icon={direction > 0 ? "chevronRight" : "chevronLeft"}
                label={label}
                disabled={!moved || change.busy}
                onClick={() => moved && change.run({ range: moved })}
            />
        );
    }

    if (status === "REJECTED" || status === "MERGED")
        return (
            <article className="clip clip--off" aria-label={title}>
                <Badge>{statuses[status].label}</Badge>
                <span>{title}</span>
                <span className="muted mono">{clock(range.start_ns)}</span>
                <Button
                    size="sm"
                    variant="ghost"
                    icon="undo"
                    busy={change.busy}
                    onClick={() => change.run({ status: "PROPOSED" })}
                >
                    Recuperar
                </Button>
            </article>
        );
    return (
        <article ref={ref} className="clip" aria-label={title}>
            <Verdict {...clip} />
            <header>
                <FieldsOf value={clip.id}>
                    <ParsedField
                        label="Título del clip"
                        hideLabel
                        className="clip__title"
                        complaint="El clip necesita un título."
                        format={String}
                        parse={(text) => text || null}
                        {...saved}
                    />
                </FieldsOf>
                <Badge tone={statuses[status].tone}>{statuses[status].label}</Badge>
                <Checkbox
                    label={
                        <>
                            Elegir<span className="sr-only"> «{title}»</span>
                        </>
                    }
                    checked={isChosen}
                    onCheckedChange={onChoose}
                />
            </header>
            <div className="clip__edges">
                <span className="vm-row">
                    {edge("start_ns", -1, "Empezar una frase antes")}
                    <span className="mono">{clock(range.start_ns, { tenths: true })}</span>
                    {edge("start_ns", 1, "Empezar una frase después")}
                </span>
                <strong>{formatLength(lengthWithout(range, cuts) / 1e9)}</strong>
                <span className="vm-row">
                    {edge("end_ns", -1, "Acabar una frase antes")}
                    <span className="mono">{clock(range.end_ns, { tenths: true })}</span>
                    {edge("end_ns", 1, "Acabar una frase después")}
                </span>
            </div>
            <p className="clip__text">
                {before && <span className="muted">{before.text} </span>}
                <mark>{clip.source_text}</mark>
                {after && <span className="muted"> {after.text}</span>}
            </p>
            <Scores clip={clip} />
            <p className="muted">{clip.rationale}</p>
            <footer className="vm-row">
                {safety.passed && (
                    <Button variant="primary" icon="clapper" onClick={onCreate}>
                        Crear pieza
                    </Button>
                )}
                {safety.passed && status !== "ACCEPTED" && (
                    <Button
                        decides
                        icon="check"
                        disabled={change.busy}
                        onClick={() => change.run({ status: "ACCEPTED" })}
                    >
                        Aceptar
                    </Button>
                )}
                <Button
                    icon="play"
                    disabled={!player}
                    onClick={() => player?.playRange({ start: range.start_ns, end: range.end_ns })}
                >
                    Reproducir
                </Button>
                <Button
                    decides
                    variant="ghost"
                    icon="x"
                    disabled={change.busy}
                    onClick={() => change.run({ status: "REJECTED" })}
                >
                    Rechazar
                </Button>
            </footer>
        </article>
    );
}
