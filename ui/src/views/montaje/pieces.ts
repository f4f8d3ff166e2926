import type { ContentPiece } from "../../api/contracts";
import { pieceKinds } from "../../labels/pieces";

const CLIP = "clip:";

// Those that can be edited here, the oldest first.
export function editablePieces(pieces: ContentPiece[]) {
    return pieces
        .filter(({ kind, edl_id }) => edl_id !== null || pieceKinds[kind].medium === "video")
        .sort((one, other) => (one.created_at < other.created_at ? -1 : 1));
}

// The clip that a piece was planned from.
export function clipOf({ tags }: ContentPiece) {
    return tags.find((tag) => tag.startsWith(CLIP))?.slice(CLIP.length);
}
