import type { PieceBehind, TextChanges } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { changeStored } from "./openList";

// Changes in pieces what was corrected or cut in the text of their recording. One that can't be changed keeps no other
// from it.
export async function catchUp(pieces: PieceBehind[], changes: TextChanges) {
    for (const { edl_id } of pieces)
        await changeStored(edl_id, "Cambiar lo corregido en el texto", () =>
            rpc("media.edl_catch_up", { edl_id, changes }),
        ).catch((failure) => void notify.error(failure));
}
