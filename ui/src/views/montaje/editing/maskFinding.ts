import type { EditDecisionList, EdlItem, MaskProposal } from "../../../api/contracts";
import { RpcError, rpc } from "../../../api/rpc";
import { withNewItem } from "../../../features/timeline/items";
import type { OpenList } from "./openList";

function failure(message: string, recovery?: string) {
    return new RpcError({ code: "NOT_FOUND", message, recovery, retryable: false });
}

// Hides in the piece what a scan has found. The masks are those that the function makes of the proposal for it.
export async function maskFinding(
    open: OpenList,
    label: string,
    subject: { subject_type: string; subject_id: string },
    finding: string,
    make: (list: EditDecisionList, proposal: MaskProposal) => EdlItem[],
) {
    const proposals = await rpc("privacy.mask_proposals", subject);
    const proposal = proposals.find(({ finding_id }) => finding_id === finding);
    if (!proposal) throw failure("No hay una propuesta de máscara para este aviso.");
    const masks = make(open.list, proposal);
    if (masks.length === 0)
        throw failure(
            "Lo que enseñaba el aviso ya no se ve en esta pieza.",
            "Si has cambiado el montaje, expórtalo de nuevo: el reescaneo mira el vídeo nuevo.",
        );
    open.edit(label, (edl) => masks.reduce((list, mask) => withNewItem(list, "MASKS", mask), edl));
    await open.save();
    return masks;
}
