import type { EditDecisionList, EdlItem, EdlTrack, MaskProposal } from "../../../api/contracts";
import { RpcError, rpc } from "../../../api/rpc";
import { joinedProposal } from "../list/findingMasks";
import { withNewItem } from "../list/items";
import type { OpenList } from "./openList";

function failure(message: string, recovery?: string) {
    return new RpcError({ code: "CONFLICT", message, recovery, retryable: false });
}

// Hides in the piece what a scan has found in one place, and returns once that is stored. The masks are those that the
// function makes of the proposal for it.
export async function maskFinding(
    open: OpenList,
    label: string,
    subject: { subject_type: string; subject_id: string },
    findings: string[],
    make: (list: EditDecisionList, proposal: MaskProposal) => EdlItem[],
) {
    const proposals = await rpc("privacy.mask_proposals", subject);
    const proposal = joinedProposal(proposals.filter(({ finding_id: id }) => findings.includes(id)));
    if (!proposal) throw failure("No hay una propuesta de máscara para este aviso.");
    const masks = make(open.list, proposal);
    if (masks.length === 0)
        throw failure(
            "Lo que enseñaba el aviso ya no se ve en esta pieza.",
            "Si has cambiado el montaje, expórtalo de nuevo: el reescaneo mira el vídeo nuevo.",
        );
    const holdsMasks = ({ items }: EdlTrack) => items.some(({ id }) => id === masks[0].id);
    const { tracks } = open.edit(label, (edl) => {
        const masked = masks.reduce((list, mask) => withNewItem(list, "MASKS", mask), edl);
        // On a hidden track they would hide nothing.
        const seen = (track: EdlTrack) => (holdsMasks(track) ? { ...track, hidden: false } : track);
        return { ...masked, tracks: masked.tracks.map(seen) };
    });
    if (!tracks.some(holdsMasks))
        throw failure("El montaje está cambiando en este momento.", "Vuelve a intentarlo cuando termine.");
    await open.save();
    return masks;
}
