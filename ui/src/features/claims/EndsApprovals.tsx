import type { ClaimsToFind } from "../../api/contracts";
import { ConfirmDialog } from "../../kit/Dialog";
import { count } from "../../kit/format";
import { tellApart } from "../../labels/pieces";

type Props = {
    // What was found beforehand; nothing while nobody has to be asked.
    found: ClaimsToFind | null;
    busy: boolean;
    onConfirm: () => void;
    onClose: () => void;
};

// New claims end the approval of what is signed already.
export function EndsApprovals({ found, busy, onConfirm, onClose }: Props) {
    const approved = found?.approved ?? [];
    const notes = tellApart(approved);
    const names = approved.map(({ id, title }) => `«${title}» (${notes.get(id)})`).join(", ");
    return (
        <ConfirmDialog
            open={found !== null}
            title="Detectar afirmaciones"
            confirmLabel={found?.count === 1 ? "Añadirla" : "Añadirlas"}
            busy={busy}
            onConfirm={onConfirm}
            onClose={onClose}
        >
            <p>Hay {count(found?.count ?? 0, "afirmación nueva", "afirmaciones nuevas")} en el texto.</p>
            <p>
                Con {found?.count === 1 ? "ella" : "ellas"}{" "}
                {approved.length === 1 ? "termina la aprobación de " : "terminan las aprobaciones de "}
                {names}: habrá que volver a firmar.
            </p>
        </ConfirmDialog>
    );
}
