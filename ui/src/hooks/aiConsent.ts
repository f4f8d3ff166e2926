import { create } from "zustand";
import type { PendingAiRequest } from "../api/contracts";
import { rpc } from "../api/rpc";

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

// Stores what the whole text has in it that may identify somebody, so that the user can say what it is.
export function scanPending({ token, preview }: PendingAiRequest) {
    const subject = { subject_type: "ai_request", subject_id: token };
    return rpc("privacy.scan_text", { ...subject, text: preview.payload_text, persist: true });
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
