import { useState } from "react";
import type { Audience } from "../../../api/contracts";
import { Button } from "../../../kit/Button";
import { Choices } from "../../../kit/Choices";
import { Dialog } from "../../../kit/Dialog";
import { Select } from "../../../kit/Field";
import { audiences } from "../../../labels/audiences";
import { optionsOf } from "../../../labels/codes";
import { kindOptions, type PublicationKind } from "../../../labels/publications";
import { engineOf, isOffered, useDesk } from "../editor/desk";

type Axis = "AUDIENCE" | "PLATFORM";

// The same message for other readers, or in another form.
export function Variant({ onClose }: { onClose: () => void }) {
    const { draft, actions, ai } = useDesk();
    const own = draft.stored.rules;
    const readers = optionsOf(audiences).filter(({ value }) => value !== draft.audience);
    const forms = kindOptions.filter(({ value }) => value !== own.kind);
    const [axis, setAxis] = useState<Axis>("AUDIENCE");
    const [audience, setAudience] = useState<Audience>(readers[0].value);
    const [kind, setKind] = useState<PublicationKind>(forms[0].value);
    const isAudience = axis === "AUDIENCE";

    async function create() {
        if (await actions.vary.run(isAudience ? { audience } : { kind })) onClose();
    }

    async function propose() {
        // The permission is asked for in a dialog of its own.
        onClose();
        await ai.ask({ kind: "ADAPT", ...(isAudience ? { audience } : { target_kind: kind }) });
    }

    return (
        <Dialog
            open
            title="Nueva variante enlazada"
            onClose={onClose}
            footer={
                <>
                    <Button onClick={onClose}>Cancelar</Button>
                    {isOffered(ai.status, "ADAPT") && (
                        <Button busy={ai.busy} onClick={() => void propose()}>
                            Proponer con {engineOf(ai.status)}…
                        </Button>
                    )}
                    <Button variant="primary" busy={actions.vary.busy} onClick={() => void create()}>
                        Crear variante
                    </Button>
                </>
            }
        >
            <div className="vm-stack">
                <p className="muted">
                    Una variante es una pieza derivada de esta, no una copia suelta: queda enlazada a la
                    original y se comprueba contra ella. No puede añadir cifras ni perder cautelas, negaciones
                    o condiciones.
                </p>
                <Choices<Axis>
                    legend="Qué cambia en la variante"
                    choices={[
                        { value: "AUDIENCE", label: "Otra audiencia" },
                        { value: "PLATFORM", label: "Otro formato" },
                    ]}
                    value={axis}
                    onChange={setAxis}
                />
                {isAudience ? (
                    <Select
                        label="Audiencia de la variante"
                        hint={`La original es para ${audiences[draft.audience].toLowerCase()}. «Crear variante» copia el texto tal cual para que lo adaptes tú a la nueva audiencia.`}
                        options={readers}
                        value={audience}
                        onChange={({ target }) => setAudience(target.value as Audience)}
                    />
                ) : (
                    <Select
                        label="Formato de la variante"
                        hint={`La original es: ${own.kind_label}. «Crear variante» reparte el texto en el nuevo formato por oraciones completas: no resume ni elimina frases.`}
                        options={forms}
                        value={kind}
                        onChange={({ target }) => setKind(target.value as PublicationKind)}
                    />
                )}
            </div>
        </Dialog>
    );
}
