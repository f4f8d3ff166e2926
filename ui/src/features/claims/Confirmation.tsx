import type { SyntheticEvent } from "react";
import type { Claim } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { useKept } from "../../hooks/useKept";
import { Button } from "../../kit/Button";
import { Input } from "../../kit/Field";
import { useReviewer } from "../review/useReviewer";
import { isConfirmed, obstaclesOf } from "./claims";

type Props = {
    claim: Claim;
    onChange: (claim: Claim) => void;
    onConfirmed: () => void;
};

function Obstacles({ claim, hasName }: { claim: Claim; hasName: boolean }) {
    const reasons = obstaclesOf(claim).map(({ message }) => message);
    if (!hasName) reasons.push("Indica quién confirma la afirmación.");
    if (reasons.length === 0) return null;
    return (
        <div className="muted">
            <p>Antes de confirmarla:</p>
            <ul className="claim-obstacles">
                {reasons.map((reason) => (
                    <li key={reason}>{reason}</li>
                ))}
            </ul>
        </div>
    );
}

// A person answers for the claim by name.
export function Confirmation({ claim, onChange, onConfirmed }: Props) {
    const { id } = claim;
    const [name, setName] = useReviewer("quién confirma");
    const [note, setNote] = useKept(`nota ${id}`, "");
    const isDone = isConfirmed(claim);
    const isReady = obstaclesOf(claim).length === 0 && name.trim() !== "";
    const save = useAction(async (confirmed: boolean) => {
        const args = { claim_id: id, confirmed };
        onChange(
            await rpc("evidence.claim_confirm", confirmed ? { ...args, reviewer_name: name, note } : args),
        );
        if (!confirmed) return;
        setNote("");
        onConfirmed();
    });
    function submit(event: SyntheticEvent) {
        event.preventDefault();
        if (isDone || isReady) void save.run(!isDone);
    }
    return (
        <form className="claim-confirmation" onSubmit={submit}>
            {isDone ? (
                <p>
                    La has comprobado y confirmado. Si cambia la frase o una de sus fuentes, dejará de valer.
                </p>
            ) : (
                <>
                    <div className="vm-fields">
                        <Input
                            label="Quién confirma"
                            autoComplete="name"
                            value={name}
                            onChange={({ target }) => setName(target.value)}
                        />
                        <Input
                            label="Nota (opcional)"
                            value={note}
                            onChange={({ target }) => setNote(target.value)}
                        />
                    </div>
                    <Obstacles claim={claim} hasName={name.trim() !== ""} />
                </>
            )}
            <Button
                type="submit"
                variant={isDone ? "secondary" : "primary"}
                busy={save.busy}
                disabled={!isDone && !isReady}
            >
                {isDone ? "Retirar la confirmación" : "Confirmar"}
            </Button>
        </form>
    );
}
