import { type RefObject, useEffect, useRef } from "react";
import type { EditDecisionList, SessionOverview, TimeRange, TranscriptSegment } from "../../../api/contracts";
import { notify } from "../../../hooks/notify";
import { type OpenList, useOpenList } from "../editing/openList";
import { withCorrected, withoutRecorded } from "../list/speech";
import { editablePieces } from "../pieces";
import { useShown } from "../useShown";

function Opened({ id, list }: { id: string; list: RefObject<OpenList | null> }) {
    const { data } = useOpenList(id);
    useEffect(() => {
        list.current = data ?? null;
    });
    return null;
}

// A piece keeps what it was made of. What is cut out of the text or corrected there can be changed in the open piece as
// well, as one step of its own: a notice offers it, unless the piece hasn't got it.
export function usePieceToo({ pieces }: SessionOverview) {
    const { piece: id, show } = useShown();
    const list = useRef<OpenList>(null);
    const all = editablePieces(pieces);
    const piece = id ? all.find((other) => other.id === id) : all[0];

    const look = (id: string) => ({ label: "Ver", run: () => show({ tab: "editor", piece: id }) });

    function tellCut(ranges: TimeRange[], what: string) {
        const open = list.current;
        if (!piece || !open || withoutRecorded(open.list, ranges) === open.list)
            return notify.ok("Cortado", what);
        notify.ok("Cortado", `${what}. «${piece.title}» lo conserva.`, {
            label: "Quitarlo también de la pieza",
            run() {
                list.current?.edit("Quitar lo cortado en el texto", (edl) => withoutRecorded(edl, ranges));
                notify.ok("Quitado también de la pieza", piece.title, look(piece.id));
            },
        });
    }

    function tellCorrected(segment: TranscriptSegment, text: string) {
        const open = list.current;
        const correct = (edl: EditDecisionList) => withCorrected(edl, segment, text);
        if (!piece || !open || correct(open.list) === open.list) return;
        notify.ok("Frase corregida", `Los subtítulos de «${piece.title}» dicen lo de antes.`, {
            label: "Corregirlo también en la pieza",
            run() {
                list.current?.edit("Corregir el subtítulo", correct);
                notify.ok("Corregido también en la pieza", piece.title, look(piece.id));
            },
        });
    }

    return { tellCut, tellCorrected, openPiece: piece?.edl_id && <Opened id={piece.edl_id} list={list} /> };
}
