import type { PublicationRules, PublicationUnit } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { Certainty } from "../../../features/writing/Certainty";
import { tellMemory } from "../../../features/writing/memory";
import { UnsupportedFigures } from "../../../features/writing/UnsupportedFigures";
import { trimmed } from "../../../features/writing/units";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { Dialog, firstFocus } from "../../../kit/Dialog";
import { count } from "../../../kit/format";
import { Notice } from "../../../kit/Notice";
import { aiTiers } from "../../../labels/ai";
import { audiences } from "../../../labels/audiences";
import { labelOf } from "../../../labels/codes";
import { Counter } from "../editor/Counter";
import { engineOf, useDesk } from "../editor/desk";
import type { Proposal } from "../editor/useAiHelp";
import { countUnit } from "../text/measure";
import { limitsOf, unitLabel, withPositions } from "../text/units";

type Of<Type extends Proposal["type"]> = Extract<Proposal, { type: Type }>;

function Units({ units, rules }: { units: PublicationUnit[]; rules: PublicationRules }) {
    return (
        <ol className="pub-preview" aria-label="Unidades de la propuesta">
            {withPositions(units).map(({ unit, position }) => {
                const { text, heading, characters, headingCharacters } = countUnit(unit);
                const limits = limitsOf(rules, unit.role);
                return (
                    <li key={unit.id}>
                        {heading && <strong>{heading}</strong>}
                        {text && <p>{text}</p>}
                        <small>
                            <span>
                                {unitLabel(rules.kind, unit.role, position)}
                                {unit.source_ids.length > 0 &&
                                    ` · cita ${count(unit.source_ids.length, "fuente", "fuentes")}`}
                            </span>
                            {limits.heading > 0 && headingCharacters > limits.heading && (
                                <Counter
                                    characters={headingCharacters}
                                    limit={limits.heading}
                                    note="en el titular"
                                />
                            )}
                            <Counter
                                characters={characters}
                                limit={rules.multi_unit ? limits.text : rules.max_chars}
                            />
                        </small>
                    </li>
                );
            })}
        </ol>
    );
}

type FrameProps = {
    title: string;
    model: string;
    note?: string;
    action: string;
    busy?: boolean;
    disabled?: boolean;
    onUse: () => unknown;
    children: React.ReactNode;
};

// Every proposal is read before anything happens to the text.
function Frame({ title, model, note, action, busy, disabled, onUse, children }: FrameProps) {
    const { ai } = useDesk();
    return (
        <Dialog
            open
            wide
            title={title}
            onClose={ai.putAside}
            footer={
                <>
                    <Button decides onClick={ai.dismiss}>
                        Descartar
                    </Button>
                    <Button variant="primary" busy={busy} disabled={disabled} onClick={() => void onUse()}>
                        {action}
                    </Button>
                </>
            }
        >
            {/* Whoever was writing when it came must not throw it away with a blank. */}
            <div className="vm-stack" tabIndex={-1} {...firstFocus}>
                <p className="muted">
                    Propuesta de {engineOf(ai.status)} ({labelOf(aiTiers, model)}). Todavía no se ha aplicado
                    nada: revísala y, si la usas, edítala después. {note}
                </p>
                {children}
            </div>
        </Dialog>
    );
}

function Draft({ units, unsupported_numbers: figures, model }: Of<"DRAFT">) {
    const { draft, measured, editing, replace, ai, isReadOnly } = useDesk();
    const hasText = measured.units > 0;
    const use = useAction(async () => {
        if (hasText)
            await replace("Guardar una versión", () =>
                rpc("editorial.publication_snapshot", {
                    piece_id: draft.stored.piece.id,
                    summary: `Antes de la propuesta de ${engineOf(ai.status)}`,
                }),
            );
        editing.edit("Usar una propuesta", () => ({ units, id: units[0].id }));
        ai.dismiss();
        notify.ok("Propuesta colocada", "Es un borrador: revísalo y edítalo antes de enviarlo a revisión.");
    });
    return (
        <Frame
            title="Propuesta de borrador"
            model={model}
            action={hasText ? "Sustituir mi texto por la propuesta" : "Usar como texto de la pieza"}
            busy={use.busy}
            disabled={isReadOnly}
            onUse={use.run}
        >
            <UnsupportedFigures figures={figures} />
            {hasText && (
                <Notice title="Antes de sustituir tu texto se guarda una versión: podrás recuperarla en la pestaña Versiones." />
            )}
            <Units units={units} rules={draft.stored.rules} />
        </Frame>
    );
}

function Rewrite({ unit_id: id, original, text, check, model }: Of<"REWRITE">) {
    const { draft, editing, ai, isReadOnly } = useDesk();
    function use() {
        const unit = editing.units().find((other) => other.id === id);
        // What the author has written meanwhile is worth more than any proposal, of which he may still take a sentence.
        if (!unit || trimmed(unit.text) !== original)
            return notify.warn(
                "No se ha sustituido nada",
                "Has seguido escribiendo en esa unidad y la propuesta era para el texto anterior. Copia de ella lo que te sirva.",
            );
        ai.dismiss();
        editing.edit("Usar una reescritura", (units) => ({
            units: units.map((one) => (one === unit ? { ...one, text } : one)),
            id,
        }));
        tellMemory({
            accepted: true,
            subject_type: "rewrite",
            subject_id: draft.stored.piece.id,
            before: original,
            after: text,
            line_id: draft.line_id,
        });
    }
    return (
        <Frame
            title="Propuesta de reescritura"
            model={model}
            action="Sustituir el texto"
            disabled={!check.preserved || isReadOnly}
            onUse={use}
        >
            <Certainty {...check} />
            {!check.preserved && (
                <p>
                    No se puede sustituir el texto por una reescritura que cambia cifras o certeza. Descártala
                    y vuelve a pedirla, o corrige el original a mano.
                </p>
            )}
            <div className="pub-beside">
                <section aria-label="Tu texto">
                    <h3>Tu texto</h3>
                    <p>{original}</p>
                </section>
                <section aria-label="Propuesta">
                    <h3>Propuesta</h3>
                    <p>{text}</p>
                </section>
            </div>
        </Frame>
    );
}

function Adaptation({ target_kind: kind, audience, units, check, model }: Of<"ADAPT">) {
    const { draft, actions, ai } = useDesk();
    const kinds = useMethod("editorial.publication_kinds", {}, { changes: [] });
    const info = kinds.data?.find((other) => other.kind === kind);
    async function use() {
        if (await actions.vary.run({ audience, kind, units })) ai.dismiss();
    }
    return (
        <Frame
            title="Propuesta de adaptación"
            model={model}
            note={`Destino: ${info?.label ?? "pieza"} para ${audiences[audience].toLowerCase()}.`}
            action="Crear variante con esta propuesta"
            busy={actions.vary.busy}
            onUse={use}
        >
            <Certainty {...check} />
            {!check.preserved && (
                <p>
                    Puedes crear la variante para corregirla a mano, pero no podrá pasar a revisión mientras
                    cambie cifras o certeza respecto a la original.
                </p>
            )}
            <Units units={units} rules={info?.rules ?? draft.stored.rules} />
        </Frame>
    );
}

// What an AI has proposed and nobody has decided on yet. Openings are shown in their own place.
export function Proposals() {
    const { proposal } = useDesk().ai;
    if (proposal?.type === "DRAFT") return <Draft {...proposal} />;
    if (proposal?.type === "REWRITE") return <Rewrite {...proposal} />;
    if (proposal?.type === "ADAPT") return <Adaptation {...proposal} />;
    return null;
}
