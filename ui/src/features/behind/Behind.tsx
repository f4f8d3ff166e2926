import type { PieceBehind, TextChanges } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { Button } from "../../kit/Button";
import { Notice } from "../../kit/Notice";
import { describeBehind, usePiecesBehind } from "./behind";

type Props = {
    session: string | null;
    pieces: string[];
    // Where the piece may be open, this is a step of its own.
    catchUp?: (pieces: PieceBehind[], changes: TextChanges) => Promise<unknown>;
};

async function catchUpStored(pieces: PieceBehind[], changes: TextChanges) {
    for (const { edl_id } of pieces) await rpc("media.edl_catch_up", { edl_id, changes });
}

// Says of each piece what it still says or plays, though the text of its recording doesn't any more.
export function Behind({ session, pieces, catchUp = catchUpStored }: Props) {
    const { behind = [], changes, cuts } = usePiecesBehind(session);
    const change = useAction(catchUp);
    return behind
        .filter(({ piece_id }) => pieces.includes(piece_id))
        .map((piece) => {
            const { says, verb, isWrong } = describeBehind([piece], cuts);
            return (
                <Notice
                    key={piece.piece_id}
                    tone="warn"
                    role="status"
                    title={`«${piece.title}» no sigue al texto de la grabación`}
                    body={`La pieza ${says}.`}
                    recovery={
                        piece.is_signed
                            ? "Ya está aprobada: si la cambias, habrá que aprobarla de nuevo."
                            : undefined
                    }
                    action={
                        <Button size="sm" busy={change.busy} onClick={() => change.run([piece], changes)}>
                            {verb} {isWrong ? "en" : "de"} la pieza
                        </Button>
                    }
                />
            );
        });
}
