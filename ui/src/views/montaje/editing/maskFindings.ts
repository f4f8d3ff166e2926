import type { EditDecisionList, EdlItem, EdlTrack, MaskProposal } from "../../../api/contracts";
import { RpcError, rpc } from "../../../api/rpc";
import { joinedProposals } from "../list/hiddenPlaces";
import { withNewItem } from "../list/items";
import type { OpenList } from "./openList";

function failure(message: string, recovery?: string) {
    return new RpcError({ code: "CONFLICT", message, recovery, retryable: false });
}

function withFindings(mask: EdlItem, [first, ...more]: string[]): EdlItem {
    const { kind } = mask;
    if (kind.type !== "MASK") return mask;
    return {
        ...mask,
        kind: { ...kind, privacy_finding_id: first, ...(more.length > 0 && { more_finding_ids: more }) },
    };
}

// Hides in the piece what a scan has found, and returns once that is stored. The masks are those that the function
// makes of the proposals, of which there is one for all that stands together.
export async function maskFindings(
    open: OpenList,
    label: string,
    subject: { subject_type: string; subject_id: string },
    findings: string[],
    make: (list: EditDecisionList, proposal: MaskProposal) => EdlItem[],
) {
    const proposals = await rpc("privacy.mask_proposals", subject);
    const wanted = new Set(findings);
    const joined = joinedProposals(proposals.filter(({ finding_id: id }) => wanted.has(id)));
    if (joined.length === 0) throw failure("No hay una propuesta de máscara para este aviso.");
    const masks = joined.flatMap(({ proposal, findings }) =>
        make(open.list, proposal).map((mask) => withFindings(mask, findings)),
    );
    if (masks.length === 0)
        throw failure(
            "Lo que enseñaba el aviso ya no se ve en esta pieza.",
            "Si has cambiado el montaje, expórtalo de nuevo: el reescaneo mira el vídeo nuevo.",
        );
    const ids = new Set(masks.map(({ id }) => id));
    const holdsMasks = ({ items }: EdlTrack) => items.some(({ id }) => ids.has(id));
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
