import type { ContentPiece } from "../../../api/contracts";
import { saverOf } from "../../../hooks/saver";

// Stores what was changed in the lists of some pieces, whoever has opened them. Fails if anything stays unsaved.
export async function saveLists(pieces: ContentPiece[]) {
    await Promise.all(pieces.map(({ edl_id: id }) => id && saverOf(`edl ${id}`).flush()));
}
