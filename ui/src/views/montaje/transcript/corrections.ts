import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import type { TranscriptSegment } from "../../../api/contracts";
import { rpc, toRpcError } from "../../../api/rpc";
import { queries } from "../../../hooks/queries";
import { saverOf } from "../../../hooks/saver";

type State = {
    // Not stored yet, by the sentence's id.
    pending: Record<string, string>;
    // Typed for sentences that a new transcription has replaced.
    lost: string[];
};

const without = (texts: Record<string, string>, saved: Record<string, string>) =>
    Object.fromEntries(Object.entries(texts).filter(([id, text]) => saved[id] !== text));

// Corrected sentences of one recording, saved one after another into the transcript as it is stored by then.
function makeCorrections(session: string) {
    const store = createStore<State>(() => ({ pending: {}, lost: [] }));
    // Whoever goes back to what was heard gets the times of its words back too.
    const heard = new Map<string, TranscriptSegment>();
    const saver = saverOf(`transcript ${session}`);

    async function saveOnce(texts: Record<string, string>) {
        const args = { session_id: session };
        const stored = await rpc("analysis.transcript", args);
        const known = new Set(stored?.segments.map(({ id }) => id));
        const lost = Object.keys(texts).filter((id) => !known.has(id));
        if (stored && lost.length < Object.keys(texts).length) {
            const segments = stored.segments.map((segment) => {
                const text = texts[segment.id];
                if (text === undefined) return segment;
                if (segment.words.length > 0) heard.set(segment.id, segment);
                const before = heard.get(segment.id);
                return before?.text === text ? before : { ...segment, text, words: [], edited: true };
            });
            const saved = await rpc("analysis.transcript_save", { ...stored, segments });
            queries.setQueryData(["analysis.transcript", args], saved);
        }
        store.setState((state) => ({
            pending: without(state.pending, texts),
            lost: [...state.lost, ...lost.map((id) => texts[id])],
        }));
    }

    async function save() {
        while (Object.keys(store.getState().pending).length > 0)
            try {
                await saveOnce(store.getState().pending);
            } catch (failure) {
                // It was transcribed anew between reading and saving.
                if (toRpcError(failure).code !== "CONFLICT") throw failure;
            }
    }

    return {
        store,
        saver,
        correct(id: string, text: string) {
            store.setState(({ pending }) => ({ pending: { ...pending, [id]: text } }));
            saver.change(save, { pause: 0 });
        },
        forgetLost: () => store.setState({ lost: [] }),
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
