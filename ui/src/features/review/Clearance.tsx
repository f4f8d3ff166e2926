import { Link } from "react-router";
import type { ExportClearance } from "../../api/contracts";
import { Notice } from "../../kit/Notice";
import { addresses } from "../../labels/addresses";
import "./clearance.css";

// What stands in the way of a piece, in the words of whoever has decided it.
type Standing = Pick<ExportClearance, "blocking" | "draft_only_reasons" | "human_approved">;

export const mayBeFinal = ({ blocking, draft_only_reasons: reasons }: Standing) =>
    blocking.length === 0 && reasons.length === 0;

export function Reasons({ reasons }: { reasons: string[] }) {
    return (
        <ul className="clearance-reasons">
            {reasons.map((reason) => (
                <li key={reason}>{reason}</li>
            ))}
        </ul>
    );
}

type Props = {
    clearance: Standing;
    // The piece that answers for what leaves, where there is one.
    piece: string | null;
};

// Whether a piece may leave, and the way to its review where something is missing.
export function Clearance({ clearance, piece }: Props) {
    const { blocking, draft_only_reasons: reasons, human_approved: isSigned } = clearance;
    if (mayBeFinal(clearance))
        return (
            <Notice
                tone="ok"
                title="Revisión humana vigente"
                body="Puede exportarse como versión final. Si cambia algo, habrá que volver a firmar."
            />
        );
    const isBlocked = blocking.length > 0;
    return (
        <Notice
            tone={isBlocked ? "block" : "warn"}
            role="status"
            title={
                isBlocked
                    ? "La pieza tiene bloqueos de revisión y no se puede exportar"
                    : "Solo se puede exportar un borrador de trabajo"
            }
            body={<Reasons reasons={isBlocked ? blocking : reasons} />}
            recovery={
                isBlocked ? "No existe exportación que los omita." : "El archivo lleva BORRADOR en el nombre."
            }
            action={
                piece &&
                (isBlocked || !isSigned) && (
                    <Link to={addresses.pieceReview(piece)}>
                        {isBlocked ? "Resolverlo en Revisión" : "Revisar y firmar la pieza"}
                    </Link>
                )
            }
        />
    );
}
