import { type RefObject, useEffect, useRef } from "react";
import type { SessionOverview, TimeRange } from "../../../api/contracts";
import { notify } from "../../../hooks/notify";
import { type OpenList, useOpenList } from "../editing/openList";
import { withoutRecorded } from "../list/speech";
import { editablePieces } from "../pieces";
import { useShown } from "../useShown";

function Opened({ id, list }: { id: string; list: RefObject<OpenList | null> }) {
    const { data } = useOpenList(id);
    useEffect(() => {
        list.current = data ?? null;
    });
    return null;
}

// A piece keeps what it was made of. What is cut out of the text can be taken out of the open piece as well, as one step
// there: a notice offers it, unless the piece hasn't got it.
export function useCutPieceToo({ pieces }: SessionOverview) {
    const { piece: id, show } = useShown();
    const list = useRef<OpenList>(null);
    const all = editablePieces(pieces);
    const piece = id ? all.find((other) => other.id === id) : all[0];

    function tellCut(ranges: TimeRange[], what: string) {
        const open = list.current;
        if (!piece || !open || withoutRecorded(open.list, ranges) === open.list)
            return notify.ok("Cortado", what);
        notify.ok("Cortado", `${what}. «${piece.title}» lo conserva.`, {
            label: "Quitarlo también de la pieza",
            run() {
                list.current?.edit("Quitar lo cortado en el texto", (edl) => withoutRecorded(edl, ranges));
                notify.ok("Quitado también de la pieza", piece.title, {
                    label: "Ver",
                    run: () => show({ tab: "editor", piece: piece.id }),
                });
            },
        });
    }

    return { tellCut, openPiece: piece?.edl_id && <Opened id={piece.edl_id} list={list} /> };
}
