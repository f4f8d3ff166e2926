import type { ExportReviewFinding, RecordingSession } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { ExportReviewPanel } from "../../../features/privacy/ExportReviewPanel";
import { notify } from "../../../hooks/notify";
import { maskFinding } from "../editing/maskFinding";
import { useOpenList } from "../editing/openList";
import { masksForExport } from "../list/findingMasks";

type Props = { session: RecordingSession; pieceId: string; edlId: string };

// What the exported videos of a piece show of patients can be hidden in its list from here.
export function ExportReview({ session, pieceId, edlId }: Props) {
    const { data: open, error } = useOpenList(edlId);
    async function mask(items: ExportReviewFinding[]) {
        if (!open) throw error;
        const subject = { subject_type: "export", subject_id: pieceId };
        const ids = items.map(({ finding }) => finding.id);
        await maskFinding(open, "Máscara de privacidad desde el reescaneo", subject, ids, (list, proposal) =>
            masksForExport(list, session, proposal),
        );
        const saved = await rpc("media.edl_get", { edl_id: edlId });
        const note = `Máscara añadida al montaje (revisión ${saved?.revision}).`;
        await Promise.all(
            ids.map((id) => rpc("privacy.finding_resolve", { id, resolution: "REDACTED", note })),
        );
        notify.ok(
            ids.length > 1
                ? `Máscara añadida al montaje para ${ids.length} avisos del mismo sitio`
                : "Máscara añadida al montaje",
            "Compruébala en el editor y vuelve a firmar la revisión: el montaje ha cambiado.",
        );
    }
    return <ExportReviewPanel pieceId={pieceId} onMask={mask} />;
}
