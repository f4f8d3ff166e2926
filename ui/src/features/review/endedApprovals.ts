import { create } from "zustand";
import { onAppEvent } from "../../api/events";

const useEnded = create<Record<string, string | undefined>>(() => ({}));

// Most approvals end while the user writes at the desk, where nobody shows their review.
export function watchApprovals() {
    onAppEvent((event) => {
        if (event.type !== "REVIEW_INVALIDATED") return;
        const { piece_ids: pieces, reason } = event.payload;
        useEnded.setState(Object.fromEntries(pieces.map((piece) => [piece, reason])));
    });
}

// Why the last approval of the piece no longer holds, as far as that was heard since the program began.
export const useEndReason = (piece: string) => useEnded((reasons) => reasons[piece]);

// Once somebody has decided anew.
export const forgetEndReason = (piece: string) => useEnded.setState({ [piece]: undefined });
