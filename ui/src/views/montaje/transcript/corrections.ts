import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import type { TranscriptSegment } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { queries } from "../../../hooks/queries";
import { saverOf } from "../../../hooks/saver";

type State = {
    // Not stored yet, by the sentence's id.
    pending: Record<string, string>;
};

const without = (texts: Record<string, string>, saved: Record<string, string>) =>
    Object.fromEntries(Object.entries(texts).filter(([id, text]) => saved[id] !== text));

// Corrected sentences of one recording, saved one after another into the transcript as it is stored by then.
function makeCorrections(session: string) {
    const store = createStore<State>(() => ({ pending: {} }));
    // As they were last stored. By them a correction finds its place in a transcript that has replaced theirs.
    const sentences = new Map<string, TranscriptSegment>();
    const saver = saverOf(`transcript ${session}`);

    async function save() {
        while (Object.keys(store.getState().pending).length > 0) {
            const texts = store.getState().pending;
            const corrections = Object.entries(texts).flatMap(([id, text]) => {
                const sentence = sentences.get(id);
                return sentence ? [{ sentence, text }] : [];
            });
            const saved = await rpc("analysis.sentences_correct", { session_id: session, corrections });
            for (const segment of saved.segments)
                if (texts[segment.id] !== undefined) sentences.set(segment.id, segment);
            queries.setQueryData(["analysis.transcript", { session_id: session }], saved);
            store.setState(({ pending }) => ({ pending: without(pending, texts) }));
        }
    }

    return {
        store,
        saver,
        correct(sentence: TranscriptSegment, text: string) {
            if (!sentences.has(sentence.id)) sentences.set(sentence.id, sentence);
            store.setState(({ pending }) => ({ pending: { ...pending, [sentence.id]: text } }));
            saver.change(save, { pause: 0 });
        },
    };
}

const known = new Map<string, ReturnType<typeof makeCorrections>>();

export function correctionsOf(session: string) {
    const corrections = known.get(session) ?? makeCorrections(session);
    known.set(session, corrections);
    return corrections;
}

export function useCorrections(session: string) {
    const corrections = correctionsOf(session);
    return { ...corrections, ...useStore(corrections.store) };
}
