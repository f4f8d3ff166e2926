import { useEffect, useMemo, useRef, useState } from "react";
import type {
    SessionOverview,
    TimecodedTranscript,
    TimeRange,
    TranscriptSegment,
} from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { noteCorrected, noteCut } from "../../../features/behind/behind";
import { useCommands } from "../../../hooks/commands";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useAddress } from "../../../hooks/useAddress";
import { useNotice } from "../../../hooks/useNotice";
import { useStable } from "../../../hooks/useStable";
import type { PlayerControl } from "../../../kit/playerControl";
import { SaveMark } from "../../../kit/SaveMark";
import { say } from "../../../kit/say";
import { type ListHandle, VirtualList } from "../../../kit/VirtualList";
import { commands } from "../commands";
import type { ProcessingState } from "../useProcessing";
import { useShown } from "../useShown";
import { ChosenBar } from "./ChosenBar";
import { CutsBar } from "./CutsBar";
import { useCorrections } from "./corrections";
import { textKeys } from "./keys";
import { LostCorrections } from "./LostCorrections";
import { Origin } from "./Origin";
import { usePiecesToo } from "./piecesToo";
import { type RowActions, SentenceRow } from "./SentenceRow";
import { useSteps } from "./steps";
import { useChoice } from "./useChoice";
import { useCuts } from "./useCuts";
import { useCutting } from "./useCutting";
import { useEdgeDrag } from "./useEdgeDrag";
import { usePointer } from "./usePointer";
import { useSpokenWord } from "./useSpokenWord";
import { layOut, type Selection, type Sentence, wordAt } from "./words";

type Props = {
    overview: SessionOverview;
    transcript: TimecodedTranscript;
    player: PlayerControl | null;
    processing: ProcessingState;
};

const isTouched = ({ first, last }: Sentence, { from, to }: Selection) =>
    Math.max(from, to) >= first && Math.min(from, to) <= last;

// While somebody corrects a sentence, a new transcription waits that has no such sentence: it would close the field, and
// what is typed on would be taken for shortcuts.
function useSteadyTranscript(latest: TimecodedTranscript, editing: string | null) {
    const [shown, setShown] = useState(latest);
    const waits = editing !== null && latest.segments.every(({ id }) => id !== editing);
    if (!waits && shown !== latest) setShown(latest);
    return waits ? shown : latest;
}

// The recording as a text: read, corrected and cut.
export function Text({ overview, transcript: latest, player, processing }: Props) {
    const { session } = overview;
    const [editing, setEditing] = useState<string | null>(null);
    const transcript = useSteadyTranscript(latest, editing);
    const { show } = useShown();
    const steps = useSteps(session.id);
    usePiecesToo(session.id, (piece) => show({ tab: "editor", piece }));
    function tellCut(ranges: TimeRange[], what: string) {
        noteCut(session.id, ranges, what);
        notify.ok("Cortado", what);
    }
    const cuts = useCuts(overview, steps, tellCut);
    useCommands(commands, {
        undo: steps.done.length > 0 && (() => say(`Deshecho: ${steps.undo()}`)),
        redo: steps.undone.length > 0 && (() => say(`Rehecho: ${steps.redo()}`)),
    });
    const corrections = useCorrections(session.id);
    const drag = useEdgeDrag(cuts);
    const reading = useMemo(() => layOut(transcript.segments, drag.cuts), [transcript.segments, drag.cuts]);
    const area = useRef<HTMLDivElement>(null);
    const list = useRef<ListHandle>(null);
    const spoken = useSpokenWord(reading, player, area, list);
    const choice = useChoice(reading, cuts, drag, spoken);
    const { selection, words: chosen, cut } = choice;

    const address = useAddress("montaje");
    const moment = address.get("momento");
    // biome-ignore lint/correctness/useExhaustiveDependencies: once for each link that was followed
    useEffect(() => {
        if (moment === null) return;
        // What was rounded leads to its word, not to the one before.
        const word = wordAt(reading.words, Number(moment) * 1e9 + 50e6);
        choice.goTo(word);
        list.current?.show(reading.sentenceOf(word), "start");
        address.put({ momento: null }, { replace: true });
    }, [moment]);

    const [isClipMade, setIsClipMade] = useState(false);
    if (isClipMade && chosen) setIsClipMade(false);
    const makeClip = useAction(async () => {
        if (!chosen) return;
        await rpc("analysis.candidate_add", { session_id: session.id, range: chosen.range });
        choice.select(null);
        setIsClipMade(true);
    });
    // Until he goes to see it, or goes on with something else.
    useNotice(
        `clip añadido ${session.id}`,
        isClipMade
            ? {
                  tone: "ok",
                  title: "Clip añadido",
                  action: { label: "Ver", run: () => show({ tab: "propuestas" }) },
              }
            : null,
    );

    const focusText = () => area.current?.querySelector<HTMLElement>(".vm-virtual")?.focus();
    const cutting = useCutting(cuts, choice, tellCut, focusText);

    // Its row has to be there before a letter is typed.
    function edit(id: string) {
        setEditing(id);
        list.current?.show(reading.sentences.findIndex(({ segment }) => segment.id === id));
    }

    function stopEditing(isByKey: boolean) {
        setEditing(null);
        if (isByKey) focusText();
    }

    const onKeyDown = textKeys(reading, choice, spoken, list, {
        edit,
        remove: cutting.removeChosen,
    });
    const pointer = usePointer(reading, choice, drag, spoken, edit);

    function correct(sentence: TranscriptSegment, text: string) {
        corrections.correct(sentence, text);
        corrections.saver
            .flush()
            .then(() => noteCorrected(session.id, sentence.id))
            // It is tried again, and told beside the text.
            .catch(() => {});
    }

    const actions = useStable<RowActions>({
        goTo: choice.goTo,
        edit,
        endEdit: stopEditing,
        correct(id, text) {
            const segment = transcript.segments.find((one) => one.id === id);
            const before = corrections.pending[id] ?? segment?.text;
            if (!segment || before === undefined || before === text) return;
            correct(segment, text);
            steps.add({
                label: "Corregir la frase",
                undo: async () => correct(segment, before),
                redo: async () => correct(segment, text),
            });
        },
        toggleCut(other) {
            choice.chooseCut(other.id);
            void cutting.toggle(other);
        },
    });

    return (
        <div className="transcript">
            <div className="vm-toolbar transcript__bar">
                <CutsBar cuts={cuts} processing={processing} />
                <SaveMark
                    {...corrections.saver.progress}
                    onRetry={() => void corrections.saver.flush().catch(() => {})}
                />
            </div>
            <Origin transcript={transcript} />
            <LostCorrections transcript={transcript} onCorrect={edit} />
            {/* biome-ignore lint/a11y/noStaticElementInteractions: the list inside has the focus and the name */}
            <div
                ref={area}
                className="transcript__text"
                onKeyDown={onKeyDown}
                {...pointer}
                onCopy={(event) => {
                    if (!chosen || editing) return;
                    event.preventDefault();
                    event.clipboardData.setData("text/plain", chosen.text);
                }}
            >
                <VirtualList
                    label="Transcripción"
                    items={reading.sentences}
                    height={36}
                    keyOf={({ segment }) => segment.id}
                    steady={editing}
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
                onCut={cutting.removeChosen}
                onClip={makeClip.run}
                onClose={choice.clear}
            />
        </div>
    );
}
