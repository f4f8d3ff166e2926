import { useCallback, useEffect, useRef, useState } from "react";
import { useNavigate } from "react-router";
import { create } from "zustand";
import type { PendingAiRequest } from "../api/contracts";
import { rpc } from "../api/rpc";
import { comeIntoView } from "../kit/focus";
import { say } from "../kit/say";
import { sectionForPath } from "../labels/navigation";
import { type AiConsentOptions, askForConsent } from "./aiConsent";
import { currentPlace, notify } from "./notify";
import { useAction } from "./useAction";
import { hasUndecided } from "./useProposed";
import { whileWanted } from "./whileWanted";

const currentView = () => window.location.pathname.split("/")[1];

const UNTIL_SHOWN = 2_000;

type Request = { stop: AbortController; isSent: boolean };

// What is being asked now, and how many show it. Whoever leaves a view and comes back finds his question on its way,
// and doesn't pay for it twice.
const useAsked = create<Record<string, Request | undefined>>(() => ({}));
const shown = new Map<string, number>();

// What an AI was paid for ends with the window, so it asks first.
export function guardAnswers() {
    window.addEventListener("vellamor://leaving", (event) => {
        const { detail: questions } = event as CustomEvent<string[]>;
        if (Object.values(useAsked.getState()).some((request) => request?.isSent))
            questions.push("Falta por llegar una respuesta que ya has pedido a la IA. ¿Cerrar sin ella?");
        if (hasUndecided())
            questions.push("Hay propuestas de la IA sobre las que no has decidido. ¿Cerrar y perderlas?");
    });
}

type Options = AiConsentOptions & {
    // For texts that are not the user's own, whose refusal needs no word.
    quiet?: boolean;
};

// Asks an AI for something, with the user's permission:
//
//     const clips = useAiRequest(
//         `clips ${session_id}`,
//         () => rpc("analysis.clips_ai_prepare", { session_id }),
//         (token) => rpc("analysis.clips_ai_run", { token }),
//     );
//     const proposals = await clips.run();
//
// The name tells it from all others of the view, and `ref={clips.answers}` says which list or part shows what comes. The first call prepares the text; it may give nothing when the feature
// has said why. The second one sends it, after the user has read and allowed it. The result is the answer, or nothing:
// whatever went wrong has been told.
export function useAiRequest<Args extends unknown[], Answer>(
    name: string,
    prepare: (...args: Args) => Promise<PendingAiRequest | null | undefined>,
    send: (token: string) => Promise<Answer>,
    { quiet, ...options }: Options = {},
) {
    const [view] = useState(currentView);
    const key = `${view} ${name}`;
    const asked = useAsked((all) => all[key]);
    const shownIn = useRef<HTMLElement>(null);
    const arrivedAt = useRef(Number.NEGATIVE_INFINITY);
    const answers = useCallback((element: HTMLElement | null) => {
        shownIn.current = element;
        // Some are read from the backend before they show.
        if (element && performance.now() - arrivedAt.current < UNTIL_SHOWN) comeIntoView(element);
    }, []);
    const navigate = useNavigate();
    useEffect(() => {
        shown.set(key, (shown.get(key) ?? 0) + 1);
        notify.state(`respuesta ${key}`, null);
        return () => {
            shown.set(key, (shown.get(key) ?? 1) - 1);
            // What has left the computer already is worth waiting for, wherever the user goes.
            const request = useAsked.getState()[key];
            if (!request?.isSent) request?.stop.abort();
        };
    }, [key]);

    function tellWhereItWaits(place: string) {
        const view = sectionForPath(place.split("?")[0])?.label ?? "su sitio";
        notify.state(`respuesta ${key}`, {
            tone: "info",
            title: "Ha llegado la respuesta de la IA",
            body: `Te espera donde la pediste, en ${view}.`,
            action:
                place === currentPlace()
                    ? undefined
                    : { label: "Ver la respuesta", run: () => void navigate(place) },
        });
    }

    // Once it stands there.
    function bringIntoView() {
        say("Ha llegado la respuesta de la IA", key);
        arrivedAt.current = performance.now();
        requestAnimationFrame(() =>
            requestAnimationFrame(() => {
                const place = shownIn.current;
                comeIntoView(place);
                // Of a list that is too long for it, the newest.
                if (place?.matches("ul")) comeIntoView(place.firstElementChild as HTMLElement | null);
            }),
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
                const { destination_host: host } = pending.preview;
                stop.signal.addEventListener("abort", () => {
                    void withdraw();
                    notify.info(
                        "Ya no se espera la respuesta",
                        `El texto puede haber llegado a ${host}, que quizá lo cobre.`,
                    );
                });
                const stopWaiting = notify.waiting("Esperando la respuesta", `Se ha pedido a ${host}.`, {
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
        busy: action.busy || asked !== undefined,
        answers,
        // Once its cause is gone.
        forgetFailure: () => notify.over(key),
        cancel: () => useAsked.getState()[key]?.stop.abort(),
        async run(...args: Args): Promise<Answer | undefined> {
            if (useAsked.getState()[key]) return undefined;
            let answer: Answer | undefined;
            const place = currentPlace();
            await action.run(async () => {
                const request = { stop: new AbortController(), isSent: false };
                useAsked.setState({ [key]: request });
                try {
                    // Whoever cancels can ask anew at once, however long the text takes to prepare.
                    answer = await whileWanted(request.stop.signal, ask(request, args));
                } catch (failure) {
                    notify.error(failure, { place, about: key });
                } finally {
                    useAsked.setState({ [key]: undefined });
                }
            });
            if (answer === undefined) return undefined;
            notify.over(key);
            if (shown.get(key)) bringIntoView();
            else tellWhereItWaits(place);
            return answer;
        },
    };
}
