import { useMethod } from "../../hooks/useMethod";
import { formatDate } from "../../kit/format";
import { reviewDecisions } from "../../labels/review";
import "./signature.css";

// Who decided what about the piece, and why.
export function LastDecision({ event: id }: { event: string | null }) {
    const { data } = useMethod("store.review_event", id ? { id } : null, { changes: ["review_event"] });
    if (!data) return null;
    const { decision, reviewer_name: name, signed_at: at, note } = data;
    return (
        <div>
            <p>
                <strong>Última decisión:</strong> {reviewDecisions[decision]}, por {name}, el{" "}
                {formatDate(at, { time: true })}.
            </p>
            {note && <blockquote className="signature-note">{note}</blockquote>}
        </div>
    );
}
