import { useEffect, useState } from "react";
import { rpc } from "../../api/rpc";
import { useAppEvent } from "../../hooks/useAppEvent";
import type { ReadableText } from "./readableText";
import type { Scroller } from "./Scroller";

export type VoiceNotice = { title: string; body?: string | null };

const failed: VoiceNotice = {
    title: "El seguimiento por voz no está disponible (falta descargar un modelo de reconocimiento). El teleprompter sigue a velocidad fija.",
};
const lost: VoiceNotice = {
    title: "El seguimiento por voz ha perdido la referencia. El teleprompter continúa a velocidad fija.",
};

// Whoever leafs through the text comes to rest first.
const SETTLES = 300;

// The backend hears of the starts and stops in their order.
let last = Promise.resolve<unknown>(null);
function inTurn(work: () => Promise<unknown>) {
    last = last.then(work).catch(() => {});
}

type Speaker = { session: string; script: string; text: ReadableText };

// While somebody speaks: which word of the text he has reached, or why nobody can tell.
export function useVoice(speaker: Speaker | null, scroller: Scroller) {
    // The word that the speaker has reached; null while nobody listens.
    const [place, setPlace] = useState<number | "starting" | null>(null);
    const [notice, setNotice] = useState<VoiceNotice | null>(null);
    const [places, setPlaces] = useState(0);
    const { session, script, text } = speaker ?? {};

    // biome-ignore lint/correctness/useExhaustiveDependencies: another text or another place is followed anew
    useEffect(() => {
        if (!session || !script) return;
        let isOver = false;
        async function start() {
            if (isOver || !session || !script) return;
            const from = scroller.word;
            setPlace("starting");
            setNotice(null);
            const status = await rpc("analysis.prompter_start", {
                session_id: session,
                script_id: script,
                from_word_index: from,
            }).catch(() => null);
            if (isOver) return;
            if (status?.mode === "voice") {
                // The voice may have been lost already.
                setPlace((now) => (now === "starting" ? from : now));
            } else {
                setPlace(null);
                setNotice(status ? { title: "Modo voz no disponible", body: status.reason } : failed);
            }
        }
        const timer = setTimeout(() => inTurn(start), SETTLES);
        return () => {
            isOver = true;
            clearTimeout(timer);
            setPlace(null);
            inTurn(() => rpc("analysis.prompter_stop", { session_id: session }));
        };
    }, [session, script, text, places]);

    useAppEvent("PROMPTER_PROGRESS", (progress) => {
        if (place === null || progress.session_id !== session || progress.script_id !== script) return;
        if (progress.mode === "fixed") {
            setPlace(null);
            setNotice(lost);
        } else if (place !== "starting") {
            setPlace(progress.word_index);
        }
    });

    return {
        word: place === "starting" ? null : place,
        notice,
        forget: () => setNotice(null),
        // After the text was moved by hand.
        startAgain: () => setPlaces((before) => before + 1),
    };
}

export type Voice = ReturnType<typeof useVoice>;
