import type { PrivacyFinding, ShownDatum } from "../../api/contracts";
import { useMethod } from "../../hooks/useMethod";
import { isPending } from "./findings";

const isOpen = ({ open, is_known: isKnown }: ShownDatum) => !isKnown || open.length > 0;

// What a piece shows of the data that were seen in its recording and in its exported films.
export function useShownData(pieceId: string) {
    const { data } = useMethod(
        "privacy.shown_data",
        { piece_id: pieceId },
        { changes: ["privacy_finding", "piece", "edl", "export"] },
    );
    const known = new Map(data?.data.map((datum) => [datum.finding_id, datum]));
    const of = ({ id }: PrivacyFinding) => known.get(id);
    return {
        of,
        isAnySeen: data?.data.some(({ times }) => times.length > 0) ?? false,
        // Whether all recorded pictures of the piece were searched.
        isSearched: data?.unsearched.length === 0,
        // Somebody has to cover it in the piece, or to say something about it.
        isBlocking(finding: PrivacyFinding) {
            const datum = of(finding);
            return isPending(finding) && datum !== undefined && isOpen(datum);
        },
        // Why there is nothing to hide in the piece.
        whyCovered(finding: PrivacyFinding) {
            const datum = of(finding);
            if (!datum) return null;
            if (!datum.is_known && datum.times.length === 0)
                return "No se puede situar en ninguna imagen grabada";
            if (isOpen(datum)) return null;
            return datum.times.length === 0 ? "No sale en esta pieza" : "Enmascarado en esta pieza";
        },
    };
}
