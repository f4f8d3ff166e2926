import { type KeyboardEvent, type PointerEvent, useMemo, useRef, useState } from "react";
import type { CutReason, CutSuggestion, SessionOverview, TimecodedTranscript } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { useCommands } from "../../../hooks/commands";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useStable } from "../../../hooks/useStable";
import { Button } from "../../../kit/Button";
import { count } from "../../../kit/format";
import { Notice } from "../../../kit/Notice";
import type { PlayerControl } from "../../../kit/playerControl";
import { SaveMark } from "../../../kit/SaveMark";
import { say } from "../../../kit/say";
import { type ListHandle, VirtualList } from "../../../kit/VirtualList";
import { commands } from "../commands";
import type { ProcessingState } from "../useProcessing";
import { useShown } from "../useShown";
import { ChosenBar } from "./ChosenBar";
import { useCorrections } from "./corrections";
import { areSure, cutReasons } from "./cutNames";
import { type RowActions, SentenceRow } from "./SentenceRow";
import { useSteps } from "./steps";
import { useCuts } from "./useCuts";
import { useEdgeDrag } from "./useEdgeDrag";
import { usePieceToo } from "./usePieceToo";
import { useSpokenWord } from "./useSpokenWord";
import { chosenWords, layOut, type Selection, type Sentence } from "./words";

const engines: Record<string, string> = {
    "whisper.cpp": "Transcrita en este equipo",
    "vellamor-cloud": "Transcrita con Vellamor Cloud",
    manual: "Escrita a mano",
    imported: "Importada",
    fixture: "Texto de ejemplo de la sesión sintética (no es reconocimiento de voz)",
};

type Props = {
    overview: SessionOverview;
    transcript: TimecodedTranscript;
    player: PlayerControl | null;
    processing: ProcessingState;
};

const wordUnder = (x: number, y: number) => {
    const word = document.elementFromPoint(x, y)?.closest<HTMLElement>("[data-word]")?.dataset.word;
    return word === undefined ? null : Number(word);
};

const isTouched = ({ first, last }: Sentence, { from, to }: Selection) =>
    Math.max(from, to) >= first && Math.min(from, to) <= last;

// The recording as a text: read, corrected and cut.
export function Text({ overview, transcript, player, processing }: Props) {
    const { session } = overview;
    const { show } = useShown();
    const steps = useSteps(session.id);
    const { tellCut, tellCorrected, openPiece } = usePieceToo(overview);
    const cuts = useCuts(overview, steps, tellCut);
    useCommands(commands, {
        undo: steps.done.length > 0 && (() => say(`Deshecho: ${steps.undo()}`)),
        redo: steps.undone.length > 0 && (() => say(`Rehecho: ${steps.redo()}`)),
    });
    const corrections = useCorrections(session.id);
    const drag = useEdgeDrag(cuts);
    const reading = useMemo(() => layOut(transcript.segments, drag.cuts), [transcript.segments, drag.cuts]);
    const { sentences, words, sentenceOf } = reading;
    const area = useRef<HTMLDivElement>(null);
    const list = useRef<ListHandle>(null);
    const pressed = useRef<number | null>(null);
    const spoken = useSpokenWord(reading, player, area, list);
    const [selection, setSelection] = useState<Selection | null>(null);
    const [chosenCut, setChosenCut] = useState<string | null>(null);
    const [editing, setEditing] = useState<string | null>(null);
    const isLooking = processing.steps.some(({ id, state }) => id === "cuts" && state === "RUNNING");
    const chosen = selection && words[selection.to] ? chosenWords(words, selection) : null;
    const cut = cuts.cuts.find(({ id }) => id === chosenCut) ?? null;

    const makeClip = useAction(async () => {
        if (!chosen) return;
        await rpc("analysis.candidate_add", { session_id: session.id, range: chosen.range });
        setSelection(null);
        notify.ok("Clip añadido", undefined, { label: "Ver", run: () => show({ tab: "propuestas" }) });
    });

    function goTo(word: number) {
        const cutThere = drag.cuts.find(({ range }) => {
            const { start_ns, end_ns } = words[word];
            const middle = (start_ns + end_ns) / 2;
            return middle >= range.start_ns && middle < range.end_ns;
        });
        setChosenCut(cutThere?.id ?? null);
        spoken.goTo(word);
    }

    async function removeChosen() {
        if (chosen) {
            if (!(await cuts.add(chosen.range, chosen.text))) return;
            setSelection(null);
            say(`Cortado: ${chosen.text}`);
            tellCut([chosen.range], `«${chosen.text}»`);
        } else if (cut) await toggleCut(cut);
    }

    async function toggleCut(other: CutSuggestion) {
        if (!(await cuts.toggle(other))) return;
        say(other.accepted ? "Devuelto" : "Quitado");
        // A cut that is gone has taken its button along.
        if (document.activeElement === document.body) focusText();
        if (!other.accepted)
            tellCut([other.range], other.text ? `«${other.text}»` : cutReasons[other.reason].one);
    }

    const focusText = () => area.current?.querySelector<HTMLElement>(".vm-virtual")?.focus();

    function stopEditing(isByKey: boolean) {
        setEditing(null);
        if (isByKey) focusText();
    }

    function onKeyDown(event: KeyboardEvent) {
        // The buttons in the text have keys of their own.
        if (!(event.target as Element).matches(".vm-virtual") || event.ctrlKey || event.altKey) return;
        const now = selection?.to ?? spoken.current();
        const sentence = sentenceOf(now);
        const target = {
            ArrowLeft: now - 1,
            ArrowRight: now + 1,
            ArrowUp: sentences[sentence - 1]?.first,
            ArrowDown: sentences[sentence + 1]?.first,
        }[event.key];
        const actions: Record<string, () => unknown> = {
            Enter: () => setEditing(sentences[sentence].segment.id),
            Delete: removeChosen,
            Backspace: removeChosen,
            Escape: () => {
                setSelection(null);
                setChosenCut(null);
            },
        };
        if (event.key.startsWith("Arrow")) {
            event.preventDefault();
            if (target === undefined || !words[target]) return;
            if (event.shiftKey) {
                const wider = { from: selection?.from ?? now, to: target };
                setSelection(wider);
                say(`Elegido: ${chosenWords(words, wider).text}`);
            } else {
                setSelection(null);
                goTo(target);
                say(
                    event.key.endsWith("Up") || event.key.endsWith("Down")
                        ? sentences[sentenceOf(target)].segment.text
                        : words[target].text,
                );
            }
            list.current?.show(sentenceOf(target));
        } else if (actions[event.key]) {
            event.preventDefault();
            void actions[event.key]();
        }
    }

    function onPointerDown(event: PointerEvent) {
        if (event.button !== 0) return;
        const isEdge = drag.start(event);
        const word = isEdge ? null : wordUnder(event.clientX, event.clientY);
        pressed.current = word;
        // From what was chosen or is spoken up to here.
        if (event.shiftKey && word !== null) {
            const from = selection?.from ?? spoken.current();
            pressed.current = from;
            setSelection({ from, to: word });
        }
        // Wherever the button is let go, it ends here.
        if (isEdge || pressed.current !== null) event.currentTarget.setPointerCapture(event.pointerId);
    }

    function onPointerMove(event: PointerEvent) {
        const word = wordUnder(event.clientX, event.clientY);
        if (word === null) return;
        if (drag.isDragging) return drag.move(words[word]);
        const from = pressed.current;
        if (from === null || event.buttons !== 1 || (word === from && !selection)) return;
        if (selection?.from !== from || selection.to !== word) setSelection({ from, to: word });
    }

    function onPointerUp() {
        if (drag.isDragging) void drag.end();
        else if (pressed.current !== null && selection?.from !== pressed.current) {
            setSelection(null);
            goTo(pressed.current);
        }
        pressed.current = null;
    }

    const actions = useStable<RowActions>({
        goTo,
        edit: setEditing,
        endEdit: stopEditing,
        correct(id, text) {
            const segment = transcript.segments.find((one) => one.id === id);
            const before = corrections.pending[id] ?? segment?.text;
            if (!segment || before === undefined || before === text) return;
            corrections.correct(id, text);
            tellCorrected({ ...segment, text: before }, text);
            steps.add({
                label: "Corregir la frase",
                undo: async () => corrections.correct(id, before),
                redo: async () => corrections.correct(id, text),
            });
        },
        toggleCut(other) {
            setChosenCut(other.id);
            void toggleCut(other);
        },
    });

    const proposed = (Object.keys(cutReasons) as CutReason[])
        .map((reason) => ({
            reason,
            amount: areSure(cuts.cuts, reason).length,
        }))
        .filter(({ reason, amount }) => amount > 0 && reason !== "MANUAL");
    return (
        <div className="transcript">
            {openPiece}
            <div className="vm-toolbar transcript__bar">
                <Button
                    icon="search"
                    busy={isLooking || processing.runStep.busy}
                    onClick={() => processing.runStep.run("cuts")}
                >
                    Detectar silencios y muletillas
                </Button>
                {proposed.map(({ reason, amount }) => (
                    <Button
                        key={reason}
                        variant="ghost"
                        icon="scissors"
                        busy={cuts.isTaking}
                        onClick={() => cuts.takeAll(reason)}
                    >
                        Quitar {count(amount, cutReasons[reason].one, cutReasons[reason].several)}
                    </Button>
                ))}
                <SaveMark
                    {...corrections.saver.progress}
                    onRetry={() => void corrections.saver.flush().catch(() => {})}
                />
            </div>
            <p className="transcript__about muted">
                {[
                    engines[transcript.engine] ?? transcript.engine,
                    transcript.engine === "whisper.cpp" && transcript.model,
                    `Idioma: ${transcript.language}`,
                    count(sentences.length, "frase", "frases"),
                ]
                    .filter(Boolean)
                    .join(" · ")}
            </p>
            {corrections.lost.length > 0 && (
                <Notice
                    tone="warn"
                    title="La sesión se ha vuelto a transcribir y estas frases ya no están"
                    body={corrections.lost.join(" ")}
                    recovery="Copia lo que quieras conservar y corrige la frase nueva."
                    action={
                        <Button size="sm" onClick={corrections.forgetLost}>
                            Entendido
                        </Button>
                    }
                />
            )}
            {/* biome-ignore lint/a11y/noStaticElementInteractions: the list inside has the focus and the name */}
            <div
                ref={area}
                className="transcript__text"
                onKeyDown={onKeyDown}
                onPointerDown={onPointerDown}
                onPointerMove={onPointerMove}
                onPointerUp={onPointerUp}
                onDoubleClick={(event) => {
                    const word = wordUnder(event.clientX, event.clientY);
                    if (word !== null) setEditing(sentences[sentenceOf(word)].segment.id);
                }}
                onCopy={(event) => {
                    if (!chosen || editing) return;
                    event.preventDefault();
                    event.clipboardData.setData("text/plain", chosen.text);
                }}
            >
                <VirtualList
                    label="Transcripción"
                    items={sentences}
                    height={36}
                    keyOf={({ segment }) => segment.id}
                    handle={list}
                    hasOwnKeys
                >
                    {(sentence) => (
                        <SentenceRow
                            sentence={sentence}
                            corrected={corrections.pending[sentence.segment.id]}
                            isEditing={editing === sentence.segment.id}
                            selection={selection && isTouched(sentence, selection) ? selection : null}
                            issueOf={cuts.issueOf}
                            actions={actions}
                        />
                    )}
                </VirtualList>
            </div>
            <ChosenBar
                chosen={chosen}
                cut={cut}
                cuts={cuts}
                player={player}
                onCut={removeChosen}
                onClip={makeClip.run}
                onClose={() => {
                    setSelection(null);
                    setChosenCut(null);
                }}
            />
        </div>
    );
}
