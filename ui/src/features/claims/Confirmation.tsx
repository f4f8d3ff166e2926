import type { ReactNode, SyntheticEvent } from "react";
import type { Claim } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { insteadOf } from "../../hooks/merge";
import { useAction } from "../../hooks/useAction";
import { useDraft } from "../../hooks/useDraft";
import { Button } from "../../kit/Button";
import { Input } from "../../kit/Field";
import { useReviewer } from "../review/useReviewer";
import { isConfirmed, obstaclesOf } from "./claims";

type Props = {
    claim: Claim;
    onChange: (claim: Claim) => void;
    onConfirmed: () => void;
    // What else can be done with it.
    children: ReactNode;
};

// A person answers for the claim by name.
export function Confirmation({ claim, onChange, onConfirmed, children }: Props) {
    const { id } = claim;
    const [name, setName] = useReviewer();
    const [note, setNote] = useDraft(`nota ${id}`, "");
    const isDone = isConfirmed(claim);
    const missing = obstaclesOf(claim).map(({ message }) => message);
    if (!name.trim()) missing.push("Indica quién confirma la afirmación.");
    const isReady = missing.length === 0;
    const save = useAction(async (confirmed: boolean) => {
        const args = { claim_id: id, confirmed };
        // Nobody confirms what they haven't seen.
        const answer = { reviewer_name: name, note, seen_at: claim.updated_at };
        onChange(await rpc("evidence.claim_confirm", confirmed ? { ...args, ...answer } : args));
        if (!confirmed) return;
        setNote(insteadOf(note, ""));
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
                    Una persona la ha comprobado y confirmado. Si cambia la frase o una de sus fuentes, dejará
                    de valer.
                </p>
            ) : (
                <>
                    <div className="vm-fields">
                        <Input
                            label="Quién confirma"
                            value={name}
                            onChange={({ target }) => setName(target.value)}
                        />
                        <Input
                            label="Nota (opcional)"
                            value={note}
                            onChange={({ target }) => setNote(target.value)}
                        />
                    </div>
                    {!isReady && <p className="muted">Antes de confirmarla: {missing.join(" ")}</p>}
                </>
            )}
            <div className="vm-row">
                <Button
                    decides
                    type="submit"
                    variant={isDone ? "secondary" : "primary"}
                    busy={save.busy}
                    disabled={!isDone && !isReady}
                >
                    {isDone ? "Retirar la confirmación" : "Confirmar"}
                </Button>
                {children}
            </div>
        </form>
    );
}
