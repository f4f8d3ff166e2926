import type { TimeRange } from "../../api/contracts";
import { useMethod } from "../../hooks/useMethod";
import { addresses } from "../../labels/addresses";

const changes = [
    "piece",
    "script",
    "edl",
    "deck",
    "deck_link",
    "transcript",
    "claim",
    "source",
    "conflict",
    "review_event",
] as const;

export const useWholeText = (piece: string | null) =>
    useMethod("evidence.whole_text", piece ? { piece_id: piece } : null, { changes: [...changes] });

export const useCompanionText = (film: string | null) =>
    useMethod("media.companion_text", film ? { piece_id: film } : null, { changes: [...changes] });

// Finds when the film says what its recording has there: cuts move it.
export function useFilmMoments(piece: string | null) {
    const { data } = useWholeText(piece);
    return ({ start_ns: start, end_ns: end }: TimeRange) => {
        const line = data?.lines.find(
            ({ recorded }) => recorded && recorded.start_ns < end && start < recorded.end_ns,
        );
        return line && piece ? { at: line.at_ns, address: addresses.pieceMoment(piece, line.at_ns) } : null;
    };
}
