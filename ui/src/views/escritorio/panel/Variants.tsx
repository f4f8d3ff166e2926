import { useState } from "react";
import type { Audience, Script, VariantCheck } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { Certainty } from "../../../features/writing/Certainty";
import { useAction } from "../../../hooks/useAction";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { Select } from "../../../kit/Field";
import { comeIntoView } from "../../../kit/focus";
import { Section } from "../../../kit/Section";
import { audiences } from "../../../labels/audiences";
import { optionsOf } from "../../../labels/codes";
import { useDesk } from "../desk";

const textOf = (script: Script | undefined) =>
    JSON.stringify(script?.scenes.flatMap(({ blocks }) => blocks.map(({ kind, text }) => [kind, text])));

function AgainstOriginal() {
    const { script, flush } = useDesk();
    const original = useMethod(
        "store.script",
        script.variant_of === null ? null : { id: script.variant_of },
        {
            changes: ["script"],
        },
    ).data;
    // It holds for the texts that were compared.
    const now = [script, original].map(textOf).join();
    const [result, setResult] = useState<{ check: VariantCheck; of: string }>();
    const compare = useAction(async () => {
        await flush();
        setResult({ check: await rpc("editorial.script_variant_check", { id: script.id }), of: now });
    });
    return (
        <>
            <Button busy={compare.busy} onClick={() => compare.run()}>
                Comprobar frente al original
            </Button>
            {result?.of === now && (
                <div className="vm-stack" ref={comeIntoView}>
                    <Certainty {...result.check} />
                </div>
            )}
        </>
    );
}

function NewVariant() {
    const { script, duplicate } = useDesk();
    const offered = optionsOf(audiences).filter(({ value }) => value !== script.audience);
    const [chosen, setChosen] = useState<Audience>("PATIENTS");
    const audience = chosen === script.audience ? offered[0].value : chosen;
    const create = useAction(() => duplicate(audience));
    return (
        <div className="vm-fields">
            <Select
                label="Crear variante para"
                options={offered}
                value={audience}
                onChange={({ target }) => setChosen(target.value as Audience)}
            />
            <Button busy={create.busy} onClick={() => create.run()}>
                Crear
            </Button>
        </div>
    );
}

export function Variants() {
    const isVariant = useDesk().script.variant_of !== null;
    return (
        <Section
            title="Variantes por audiencia"
            help={
                isVariant &&
                "Este guion es una variante. Un mensaje clínico puede simplificarse sin cambiar su certeza ni sus condiciones."
            }
        >
            {isVariant ? <AgainstOriginal /> : <NewVariant />}
        </Section>
    );
}
