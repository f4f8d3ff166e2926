import { describeBehind, usePiecesBehind } from "../../features/behind/behind";
import { useAction } from "../../hooks/useAction";
import { Button } from "../../kit/Button";
import { Icon } from "../../kit/Icon";
import { catchUp } from "./editing/catchUp";
import type { OpenList } from "./editing/openList";

// What the piece still says or plays, though the text of its recording doesn't any more.
export function BehindWarning({ open }: { open: OpenList }) {
    const { behind, changes, cuts } = usePiecesBehind(open.list.session_id);
    const piece = behind?.find(({ edl_id }) => edl_id === open.list.id);
    const change = useAction(catchUp);
    if (!piece) return null;
    const { says, verb, isWrong } = describeBehind([piece], cuts);
    return (
        <ul className="editor__warnings">
            <li>
                <Icon name="triangle" />
                <span>
                    El texto de la grabación ha cambiado: la pieza {says}.
                    {piece.is_signed && " Si la cambias, habrá que aprobarla de nuevo."}
                </span>
                <Button
                    size="sm"
                    busy={change.busy}
                    disabled={open.busy}
                    onClick={() => change.run([piece], changes)}
                >
                    {verb} {isWrong ? "en" : "de"} la pieza
                </Button>
            </li>
        </ul>
    );
}
