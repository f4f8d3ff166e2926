import { useEffect, useState } from "react";
import type { PublicationRules, PublicationUnit } from "../../../api/contracts";
import { ScriptChanges } from "../../../features/review/ScriptChanges";
import { isEmpty } from "../../../features/writing/units";
import { useTyped } from "../../../hooks/useTyped";
import { Button } from "../../../kit/Button";
import { ConfirmDialog } from "../../../kit/Dialog";
import { Disclosure } from "../../../kit/Disclosure";
import { publicationOrigins } from "../../../labels/publications";
import type { Measured } from "../text/measure";
import { addMailLine, addUnit, labelsOf, limitsOf, removeUnit, withPositions } from "../text/units";
import { AiBar } from "./AiBar";
import { useDesk } from "./desk";
import { GrowingText } from "./GrowingText";
import { Unit, type UnitCommands } from "./Unit";

function Notes({ edition }: { edition: number }) {
    const { draft, isReadOnly, editing } = useDesk();
    const { origin } = draft.stored;
    const typed = useTyped(draft.brief, (brief) => editing.set({ brief }, "Escribir las notas"), edition);
    const [isWanted] = useState(draft.brief.trim() !== "");
    return (
        <Disclosure
            className="pub-notes"
            isWanted={isWanted}
            summary={
                <>
                    Notas de partida
                    <span className="muted">
                        {origin.kind === "BLANK"
                            ? " · no se publican ni se exportan"
                            : ` · ${publicationOrigins[origin.kind]}${origin.label ? `: ${origin.label}` : ""}`}
                    </span>
                </>
            }
        >
            <GrowingText
                rows={3}
                aria-label="Notas de partida"
                placeholder="Qué quieres contar, a quién y con qué matices. Estas notas no se publican."
                maxLength={20_000}
                readOnly={isReadOnly}
                {...typed}
            />
        </Disclosure>
    );
}

const added: Partial<Record<string, string>> = { THREAD: "Añadir elemento", CAROUSEL: "Añadir lámina" };

function Adding({ units, kind }: { units: PublicationUnit[]; kind: PublicationRules["kind"] }) {
    const { editing } = useDesk();
    const has = (role: string) => units.some((unit) => unit.role === role);
    const label = added[kind] ?? "Añadir sección";
    return (
        <div className="pub-adding">
            <Button icon="plus" onClick={() => editing.edit(label, (all) => addUnit(kind, all, null))}>
                {label}
            </Button>
            {kind === "NEWSLETTER" && !has("SUBJECT") && (
                <Button onClick={() => editing.edit("Añadir asunto", (all) => addMailLine(all, "SUBJECT"))}>
                    Añadir asunto
                </Button>
            )}
            {kind === "NEWSLETTER" && !has("PREHEADER") && (
                <Button
                    onClick={() =>
                        editing.edit("Añadir preencabezado", (all) => addMailLine(all, "PREHEADER"))
                    }
                >
                    Añadir preencabezado
                </Button>
            )}
            <small className="muted">Alt + ↑/↓ mueve la unidad · Ctrl + Intro añade otra debajo</small>
        </div>
    );
}

// What a unit's own counter shows of the text as it would go out.
function outgoingOf(measured: Measured, unit: PublicationUnit) {
    if (unit.role !== "BODY" && unit.role !== "ITEM") return null;
    return measured.blocks.find(({ unit_id: id }) => id === unit.id)?.chars ?? null;
}

type Props = {
    // The letters themselves are never late.
    units: PublicationUnit[];
    rules: PublicationRules;
    measured: Measured;
    edition: number;
    isLocked: boolean;
    canRewrite: boolean;
    commands: UnitCommands;
    onFocus: (id: string) => void;
    removing: string | null;
    onRemoved: () => void;
};

export function Text({
    units,
    rules,
    measured,
    edition,
    isLocked,
    canRewrite,
    commands,
    onFocus,
    removing,
    onRemoved,
}: Props) {
    const { draft, editing, isReadOnly } = useDesk();
    const { kind, multi_unit: isMulti } = rules;
    const labels = labelsOf(kind, units);
    const doomed = units.find(({ id }) => id === removing);
    const doomedName = doomed && labels.get(doomed.id);
    // Another window may have removed it meanwhile.
    useEffect(() => {
        if (removing && !doomed) onRemoved();
    });
    function remove() {
        if (removing) editing.edit("Eliminar una unidad", (all) => removeUnit(all, removing));
        onRemoved();
    }
    return (
        <div className="pub-text">
            <Notes edition={edition} />
            {!isReadOnly && <ScriptChanges piece={draft.stored.piece.id} />}
            {!isReadOnly && <AiBar />}
            <ul aria-label={isMulti ? "Unidades de la publicación" : "Texto de la publicación"}>
                {withPositions(units).map(({ unit, position }) => {
                    const limits = limitsOf(rules, unit.role);
                    return (
                        <Unit
                            key={unit.id}
                            unit={unit}
                            kind={kind}
                            position={position}
                            label={labels.get(unit.id) ?? ""}
                            isReadOnly={isReadOnly || isLocked}
                            isAlone={!isMulti}
                            canRewrite={canRewrite}
                            edition={edition}
                            headingLimit={limits.heading}
                            outgoing={isEmpty(unit) ? null : outgoingOf(measured, unit)}
                            limit={isMulti ? limits.text : rules.max_chars}
                            editing={editing}
                            commands={commands}
                            onFocus={onFocus}
                        />
                    );
                })}
            </ul>
            {isMulti && !isReadOnly && <Adding units={units} kind={kind} />}
            <ConfirmDialog
                open={doomed !== undefined}
                danger
                title={`¿Eliminar ${doomedName}?`}
                confirmLabel={`Eliminar ${doomedName}`}
                onConfirm={remove}
                onClose={onRemoved}
            >
                {doomed && <p className="pub-doomed">{doomed.text || doomed.heading}</p>}
                Puedes deshacerlo con Ctrl + Z, o recuperarlo desde la pestaña Versiones si ya se había
                guardado una.
            </ConfirmDialog>
        </div>
    );
}
