import { useEffect, useRef } from "react";
import { useNavigate } from "react-router";
import type { PendingAiRequest } from "../api/contracts";
import { rpc } from "../api/rpc";
import { sectionForPath } from "../labels/navigation";
import { type AiConsentOptions, askForConsent } from "./aiConsent";
import { notify } from "./notify";
import { useAction } from "./useAction";
import { whileWanted } from "./whileWanted";

const currentPlace = () => window.location.pathname + window.location.search;

type Request = { stop: AbortController; isSent: boolean };

type Options = AiConsentOptions & {
    // For texts that are not the user's own, whose refusal needs no word.
    quiet?: boolean;
};

// Asks an AI for something, with the user's permission:
//
//     const clips = useAiRequest(
//         () => rpc("analysis.clips_ai_prepare", { session_id }),
//         (token) => rpc("analysis.clips_ai_run", { token }),
//     );
//     const proposals = await clips.run();
//
// The first call prepares the text; it may give nothing when the feature has said why. The second one sends it, after
// the user has read and allowed it. The result is the answer, or nothing: whatever went wrong has been told.
export function useAiRequest<Args extends unknown[], Answer>(
    prepare: (...args: Args) => Promise<PendingAiRequest | null | undefined>,
    send: (token: string) => Promise<Answer>,
    { quiet, ...options }: Options = {},
) {
    const current = useRef<Request>(null);
    const isShown = useRef(false);
    const takeBack = useRef(() => {});
    const navigate = useNavigate();
    useEffect(() => {
        isShown.current = true;
        return () => {
            isShown.current = false;
            // What has left the computer already is worth waiting for, wherever the user goes.
            if (!current.current?.isSent) current.current?.stop.abort();
        };
    }, []);

    function tellWhereItWaits(place: string) {
        const view = sectionForPath(place.split("?")[0])?.label ?? "su sitio";
        notify.info(
            "Ha llegado la respuesta de la IA",
            `Te espera donde la pediste, en ${view}.`,
            place === currentPlace()
                ? undefined
                : { label: "Ver la respuesta", run: () => void navigate(place) },
        );
    }

    async function ask(request: Request, args: Args) {
        const { stop } = request;
        const pending = await prepare(...args);
        if (!pending) return;
        const { token } = pending;
        const withdraw = () => rpc("ai.pending_cancel", { token }).catch(() => {});
        let answer: Answer | undefined;
        try {
            if (stop.signal.aborted) return;
            if (await askForConsent(pending, options, stop.signal)) {
                request.isSent = true;
                stop.signal.addEventListener("abort", withdraw);
                const { destination_host: host } = pending.preview;
                const stopWaiting = notify.waiting("Esperando la respuesta", `El texto está en ${host}.`, {
                    label: "Cancelar",
                    run: () => stop.abort(),
                });
                answer = await send(token).finally(stopWaiting);
            } else if (!quiet) {
                notify.info("No se ha enviado nada", "El texto no ha salido de tu equipo.");
            }
        } finally {
            // No text waits for an answer that nobody expects any more.
            if (answer === undefined) await withdraw();
        }
        return stop.signal.aborted ? undefined : answer;
    }

    const action = useAction((work: () => Promise<void>) => work());

    return {
        busy: action.busy,
        cancel: () => current.current?.stop.abort(),
        async run(...args: Args): Promise<Answer | undefined> {
            let answer: Answer | undefined;
            const place = currentPlace();
            await action.run(async () => {
                const request = { stop: new AbortController(), isSent: false };
                current.current = request;
                // Whoever cancels can ask anew at once, however long the text takes to prepare.
                answer = await whileWanted(request.stop.signal, ask(request, args)).catch((failure) => {
                    takeBack.current = notify.error(failure);
                    return undefined;
                });
            });
            if (answer === undefined) return undefined;
            takeBack.current();
            if (!isShown.current) tellWhereItWaits(place);
            return answer;
        },
    };
}
