import type { ExportReviewFinding, RecordingSession } from "../../../api/contracts";
import { ExportReviewPanel } from "../../../features/privacy/ExportReviewPanel";
import { notify } from "../../../hooks/notify";
import { count } from "../../../kit/format";
import { maskFindings } from "../editing/maskFindings";
import { useOpenList } from "../editing/openList";

type Props = { session: RecordingSession; pieceId: string; edlId: string };

// What the exported videos of a piece show of patients can be hidden in its list from here.
export function ExportReview({ session, pieceId, edlId }: Props) {
    const { data: open, error } = useOpenList(edlId);
    async function mask(items: ExportReviewFinding[]) {
        if (!open) throw error;
        const subject = { subject_type: "export", subject_id: pieceId };
        const ids = items.map(({ finding }) => finding.id);
        const masks = await maskFindings(
            open,
            session,
            "Máscara de privacidad desde el reescaneo",
            subject,
            ids,
        );
        notify.ok(
            ids.length > 1
                ? `${count(masks.length, "máscara añadida", "máscaras añadidas")} al montaje para ${ids.length} avisos`
                : "Máscara añadida al montaje",
            "Compruébala en el editor y vuelve a firmar la revisión: el montaje ha cambiado.",
        );
    }
    return <ExportReviewPanel pieceId={pieceId} onMask={mask} />;
}
