import type { TimeRange } from "../../../api/contracts";
import { useMethod } from "../../../hooks/useMethod";
import { addresses } from "../../../labels/addresses";

export const useLeavingText = (piece: string | null) =>
    useMethod("media.leaving_text", piece ? { piece_id: piece } : null, {
        changes: ["piece", "edl", "transcript", "claim", "source", "conflict"],
    });

// Finds when the film says what its recording has there: cuts move it.
export function useFilmMoments(piece: string | null) {
    const { data } = useLeavingText(piece);
    return ({ start_ns: start, end_ns: end }: TimeRange) => {
        const line = data?.lines.find(
            ({ recorded }) => recorded && recorded.start_ns < end && start < recorded.end_ns,
        );
        return line && piece ? { at: line.at_ns, address: addresses.pieceMoment(piece, line.at_ns) } : null;
    };
}
