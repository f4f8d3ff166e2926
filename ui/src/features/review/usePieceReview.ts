import { useMethod } from "../../hooks/useMethod";

// The review of a piece. It brings the claims up to date itself, so it is asked again only after what can be changed
// beside it. Scripts, edits and sources are watched by the backend, which has to be the first to see that an approval
// has ended; it tells by a change of the piece.
export function usePieceReview(piece: string) {
    return useMethod(
        "evidence.review_piece",
        { piece_id: piece },
        { changes: ["claim", "privacy_finding", "review_event", "deck", "deck_link", "piece"] },
    );
}
