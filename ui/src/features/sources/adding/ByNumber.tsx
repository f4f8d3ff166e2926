import { useState } from "react";
import { rpc } from "../../../api/rpc";
import { insteadOf } from "../../../hooks/merge";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { Button } from "../../../kit/Button";
import { Input } from "../../../kit/Field";
import { Notice } from "../../../kit/Notice";
import type { AddingProps } from "./AddSource";
import { Failure } from "./Failure";

export function ByNumber({ linked, onPick }: AddingProps) {
    const [identifier, setIdentifier] = useKept("fuente por identificador", "");
    const [isLinked, setIsLinked] = useState(false);
    const resolve = useAction(
        async () => {
            const source = await rpc("evidence.source_resolve", { identifier });
            setIsLinked(linked.includes(source.id));
            if (linked.includes(source.id)) return;
            setIdentifier(insteadOf(identifier, ""));
            onPick(source);
        },
        { quiet: true },
    );
    function submit(event: React.FormEvent) {
        event.preventDefault();
        if (identifier.trim()) void resolve.run();
    }
    return (
        <form className="vm-stack" onSubmit={submit}>
            <Failure error={resolve.error} />
            {isLinked && <Notice title="Esta fuente ya está enlazada." />}
            <Input
                label="DOI o PMID"
                placeholder="10.1371/journal.pmed.1003582 o 33909607"
                hint="Se comprueba en Crossref, PubMed y OpenAlex. Si no existe, no se crea ninguna referencia."
                spellCheck={false}
                value={identifier}
                onChange={({ target }) => {
                    setIdentifier(target.value);
                    setIsLinked(false);
                }}
            />
            <div className="vm-row">
                <Button type="submit" variant="primary" busy={resolve.busy} disabled={!identifier.trim()}>
                    Comprobar e importar
                </Button>
            </div>
        </form>
    );
}
