import { create } from "zustand";
import type { PendingAiRequest } from "../api/contracts";
import { rpc } from "../api/rpc";
import { textSeparator } from "../labels/privacy";

export type AiConsentOptions = {
    // Lets the user allow this task once and for all in the project that the text belongs to.
    canAllowProject?: boolean;
};

export type OpenAiRequest = AiConsentOptions & {
    pending: PendingAiRequest;
    answer: (isAllowed: boolean) => void;
};

// The text that the user is asked about. The shell shows it.
export const useOpenAiRequest = create<{ request: OpenAiRequest | null }>(() => ({ request: null }));

// What the program puts before it is no matter of the user's.
export const messageHeading = "— Mensaje —\n";
// Nor is the form in which an answer can be read.
export const formatHeading = "\n\n— Formato de salida solicitado (esquema JSON) —\n";

// Without "u", with which the program's window finds none: its engine fails at what names an earlier part.
const material =
    /(<(texto_del_usuario|contenido_no_fiable|instruccion_de_la_tarea)(?: [^>]*)?>\n)(.*?)\n<\/\2>/gs;

// The texts within a request that count as the user's, each for itself, as ai/judgement.cpp looks at them: of an
// instruction each line. Everything around them becomes separators, so that each stays in its place.
export function materialOf(payload: string) {
    const start = payload.indexOf(messageHeading) + 1;
    let kept = "";
    let at = 0;
    function separateTo(end: number) {
        kept += textSeparator.repeat([...payload.slice(at, end)].length);
        at = end;
    }
    for (const { index, 1: tag = "", 2: kind, 3: text = "" } of payload.slice(start).matchAll(material)) {
        separateTo(start + index + tag.length);
        kept += kind === "instruccion_de_la_tarea" ? text.replaceAll("\n", textSeparator) : text;
        at += text.length;
    }
    separateTo(payload.length);
    return kept;
}

// Stores what the texts have in them that may identify somebody, so that the user can say what it is.
export function scanPending({ token, preview }: PendingAiRequest) {
    const subject = { subject_type: "ai_request", subject_id: token };
    return rpc("privacy.scan_text", { ...subject, text: materialOf(preview.payload_text), persist: true });
}

// Whether the text may leave the computer. Only one is asked about at a time: the answer to any other is no.
export async function askForConsent(
    pending: PendingAiRequest,
    options: AiConsentOptions,
    stop: AbortSignal,
): Promise<boolean> {
    const { sendable, covered_by_consent_id: permission } = pending.preview;
    if (stop.aborted) return false;
    if (sendable && permission) return true;
    await scanPending(pending);
    if (stop.aborted || useOpenAiRequest.getState().request) return false;
    return new Promise((resolve) => {
        const request = { ...options, pending, answer };
        function answer(isAllowed: boolean) {
            if (useOpenAiRequest.getState().request !== request) return;
            useOpenAiRequest.setState({ request: null });
            resolve(isAllowed);
        }
        stop.addEventListener("abort", () => answer(false));
        useOpenAiRequest.setState({ request });
    });
}
