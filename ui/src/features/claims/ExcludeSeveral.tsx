import { useState } from "react";
import type { Claim, PieceName } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { FormDialog } from "../../kit/Dialog";
import { count } from "../../kit/format";
import { Notice } from "../../kit/Notice";
import { Checkbox } from "../../kit/Toggle";
import { isConfirmed } from "./claims";

type Props = { claims: Claim[]; onExcluded: (ids: string[]) => void; onClose: () => void };

// Takes out at once what was found and claims nothing. What somebody has confirmed is excluded singly.
export function ExcludeSeveral({ claims, onExcluded, onClose }: Props) {
    const [chosen, setChosen] = useState<string[]>([]);
    const [ended, setEnded] = useState<PieceName[]>([]);
    const offered = claims.filter((claim) => !isConfirmed(claim));
    const exclude = useAction(async () => {
        const places = await Promise.all(chosen.map((id) => rpc("evidence.claim_places", { id })));
        const approved = new Map(
            places
                .flat()
                .filter((place) => place.is_approved)
                .map(({ piece }) => [piece.id, piece]),
        );
        // Nobody ends an approval without having read that.
        if ([...approved.keys()].some((id) => !ended.some((piece) => piece.id === id)))
            return setEnded([...approved.values()]);
        await rpc("evidence.claims_delete", { ids: chosen });
        onExcluded(chosen);
        onClose();
        notify.ok(
            count(chosen.length, "afirmación excluida", "afirmaciones excluidas"),
            "No volverán a detectarse mientras sus frases sigan igual.",
        );
    });
    return (
        <FormDialog
            open
            wide
            title="Excluir varias afirmaciones"
            confirmLabel={chosen.length > 0 ? `Excluir ${chosen.length}` : "Excluir"}
            busy={exclude.busy}
            disabled={chosen.length === 0}
            onSubmit={() => exclude.run()}
            onClose={onClose}
        >
            <p>Marca las frases que no afirman nada que haya que respaldar.</p>
            {ended.length > 0 && (
                <Notice
                    tone="warn"
                    title={ended.length === 1 ? "Termina una aprobación" : "Terminan varias aprobaciones"}
                    body={`Habrá que volver a firmar ${ended.map(({ title }) => `«${title}»`).join(", ")}. Pulsa otra vez para excluirlas.`}
                />
            )}
            <ul className="claim-choice">
                {offered.map(({ id, text }) => (
                    <li key={id}>
                        <Checkbox
                            label={text}
                            checked={chosen.includes(id)}
                            onCheckedChange={(on) =>
                                setChosen(on ? [...chosen, id] : chosen.filter((other) => other !== id))
                            }
                        />
                    </li>
                ))}
            </ul>
        </FormDialog>
    );
}
