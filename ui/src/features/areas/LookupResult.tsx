import type { AreaLookupResult } from "../../api/contracts";
import { Badge } from "../../kit/Badge";
import { count } from "../../kit/format";
import { Notice } from "../../kit/Notice";
import { Checkbox } from "../../kit/Toggle";
import { providerOutcomes } from "../../labels/areas";
import type { Heading } from "./AreaDialog";

type Group = AreaLookupResult["groups"][number];

function Unknown({ group: { not_found: unknown, descriptors } }: { group: Group }) {
    const parts = unknown.map((part) => `«${part}»`).join(", ");
    return (
        <Notice
            tone="warn"
            title="La NLM no reconoce parte del término"
            body={`No reconoce ${parts} (su tesauro está en inglés).${
                descriptors.length > 0
                    ? " Lo que aparece debajo corresponde solo al resto del término: compruébalo antes de marcar nada."
                    : ""
            } Prueba con el término en inglés en el campo de arriba.`}
        />
    );
}

type Props = {
    result: AreaLookupResult;
    isChosen: (ui: string) => boolean;
    onChoose: (heading: Heading, isWanted: boolean) => void;
};

// What the thesaurus offers. Nothing is chosen by itself.
export function LookupResult({ result, isChosen, onChoose }: Props) {
    return (
        <div className="vm-stack">
            {result.outcome !== "OK" && (
                <Notice
                    tone="warn"
                    title={`${providerOutcomes[result.outcome]}: no se ha podido consultar la NLM`}
                    body={result.message}
                />
            )}
            {result.groups.map((group) => (
                <fieldset key={group.term} className="lookup">
                    <legend>
                        Búsqueda: {group.term}{" "}
                        <Badge tone="outline">
                            {group.descriptors.length > 0
                                ? `${group.descriptors.length} de ${count(group.total, "descriptor", "descriptores")}`
                                : "Sin descriptores nuevos"}
                        </Badge>
                    </legend>
                    {group.not_found.length > 0 && <Unknown group={group} />}
                    {group.descriptors.map(
                        ({ ui, name, scope_note: note, tree_numbers: trees, retrieved_at }) => (
                            <Checkbox
                                key={ui}
                                label={
                                    <>
                                        <strong>{name}</strong> <span className="muted">{ui}</span>
                                    </>
                                }
                                description={
                                    <>
                                        {note ?? "La NLM no da nota de alcance para este descriptor."}
                                        {trees.length > 0 && (
                                            <span className="lookup__trees">
                                                Árbol MeSH: {trees.join(" · ")}
                                            </span>
                                        )}
                                    </>
                                }
                                checked={isChosen(ui)}
                                onCheckedChange={(isWanted) =>
                                    onChoose({ id: ui, name, retrieved_at }, isWanted)
                                }
                            />
                        ),
                    )}
                </fieldset>
            ))}
        </div>
    );
}
