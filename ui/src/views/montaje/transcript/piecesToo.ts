import type { PieceBehind } from "../../../api/contracts";
import { describeBehind, listed, usePiecesBehind } from "../../../features/behind/behind";
import type { StateNotice } from "../../../hooks/notify";
import { useNotice } from "../../../hooks/useNotice";
import { catchUp } from "../editing/catchUp";

const titlesOf = (pieces: PieceBehind[]) => listed(pieces.map(({ title }) => `«${title}»`));
const quoted = (texts: string[]) => listed(texts.map((text) => `«${text.replace(/\s+/g, " ")}»`));

// What is cut out of the text or corrected there can be changed in all pieces as well, as a step of its own in each.
export function usePiecesToo(session: string, lookAt: (piece: string) => void) {
    const { behind, byHand, changes, cuts } = usePiecesBehind(session);

    function offer(isSigned: boolean): StateNotice | null | undefined {
        const pieces = behind?.filter((piece) => piece.is_signed === isSigned);
        if (!pieces?.length) return pieces && null;
        const { says, verb, isWrong } = describeBehind(pieces, cuts);
        const place = pieces.length === 1 ? "la pieza" : "las piezas";
        const body = `${titlesOf(pieces)} ${says}.`;
        const action = {
            label: `${verb} también ${isWrong ? "en" : "de"} ${place}`,
            run: () => catchUp(pieces, changes),
        };
        return isSigned
            ? {
                  tone: "warn",
                  title: "Ya está aprobado",
                  body: `${body} Si lo cambias, habrá que aprobarlo de nuevo.`,
                  action,
              }
            : { tone: "info", title: isWrong ? "Texto corregido" : "Cortado", body, action };
    }

    useNotice(`piezas aprobadas ${session}`, offer(true));
    useNotice(`piezas ${session}`, offer(false));
    useNotice(
        `escrito a mano ${session}`,
        byHand &&
            (byHand.length > 0
                ? {
                      tone: "info",
                      title: `${titlesOf(byHand)} no ${byHand.length > 1 ? "cambian" : "cambia"}`,
                      body: `Queda como lo escribiste a mano: ${quoted(byHand.flatMap(({ by_hand }) => by_hand))}.`,
                      action: { label: "Ver", run: () => lookAt(byHand[0].piece_id) },
                  }
                : null),
    );
}
