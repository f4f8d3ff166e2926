import type { EdlTrack } from "../../api/contracts";
import { Button } from "../../kit/Button";
import { count } from "../../kit/format";
import { Icon } from "../../kit/Icon";
import { useCursor } from "./editing/cursor";
import type { OpenList } from "./editing/openList";
import { maskGroups } from "./list/maskGroups";

const masksOf = ({ items }: EdlTrack) =>
    items.filter(({ enabled, kind }) => enabled && kind.type === "MASK").map(({ kind }) => kind);

// What would show a patient without anybody noticing.
export function MaskWarnings({ open }: { open: OpenList }) {
    const { tracks } = open.list;
    const hidden = tracks.filter((track) => track.hidden && masksOf(track).length > 0);
    const unseen = maskGroups(open.list).filter(({ isSeen }) => !isSeen).length;
    const show = () =>
        open.edit("Mostrar máscaras", (edl) => ({
            ...edl,
            tracks: edl.tracks.map((track) =>
                hidden.some(({ id }) => id === track.id) ? { ...track, hidden: false } : track,
            ),
        }));
    if (hidden.length === 0 && unseen === 0) return null;
    return (
        <ul className="editor__warnings">
            {hidden.length > 0 && (
                <li>
                    <Icon name="triangle" />
                    <span>Las máscaras están ocultas: el vídeo exportado enseñará lo que tapan.</span>
                    <Button size="sm" disabled={open.busy} onClick={show}>
                        Mostrar máscaras
                    </Button>
                </li>
            )}
            {unseen > 0 && (
                <li>
                    <Icon name="triangle" />
                    <span>
                        {count(unseen, "máscara sin revisar a mano", "máscaras sin revisar a mano")}: hasta
                        que lo hagas, solo se puede exportar un borrador.
                    </span>
                    <Button size="sm" onClick={() => useCursor.setState({ isReviewing: true })}>
                        Revisar todas
                    </Button>
                </li>
            )}
        </ul>
    );
}
