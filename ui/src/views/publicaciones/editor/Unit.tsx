import { memo } from "react";
import type { PieceKind, PublicationUnit } from "../../../api/contracts";
import type { BoundCommand } from "../../../hooks/commands";
import { useTyped } from "../../../hooks/useTyped";
import { ToolButton } from "../../../kit/Button";
import { count } from "../../../kit/format";
import type { textCommands } from "../commands";
import { countUnit } from "../text/measure";
import { canRemove, guidanceOf, headingGuidanceOf, isMailLine } from "../text/units";
import { Counter } from "./Counter";
import { GrowingText } from "./GrowingText";
import type { Editing } from "./usePublication";

export type UnitCommands = Record<keyof (typeof textCommands)["commands"], BoundCommand>;

type Props = {
    unit: PublicationUnit;
    kind: PieceKind;
    position: number;
    label: string;
    isReadOnly: boolean;
    isAlone: boolean;
    canRewrite: boolean;
    edition: number;
    headingLimit: number;
    // Of the text as it would go out, with what is added to it.
    outgoing: number | null;
    limit: number;
    editing: Editing;
    commands: UnitCommands;
    onFocus: (id: string) => void;
};

const rows = { SUBJECT: 1, PREHEADER: 1, BODY: 10, ITEM: 3, SLIDE: 3, SECTION: 3 };

function Tools({ unit, label, isAlone, canRewrite, commands, editing, onFocus }: Props) {
    // The caret may stand in another one.
    const named = (name: keyof UnitCommands, text: string) => ({
        ...commands[name],
        label: text,
        run() {
            onFocus(unit.id);
            return commands[name].run();
        },
    });
    const isText = !isMailLine(unit);
    return (
        // A click leaves the caret where it is.
        <div
            className="pub-unit__tools"
            role="toolbar"
            aria-label={`Acciones de ${label}`}
            onMouseDown={(event) => event.preventDefault()}
        >
            {canRewrite && (
                <ToolButton
                    size="sm"
                    action={named("rewrite", `Reescribir ${label} con IA…`)}
                    disabled={!countUnit(unit).text}
                />
            )}
            {!isAlone && (
                <>
                    <ToolButton size="sm" action={named("up", `Subir ${label}`)} disabled={!isText} />
                    <ToolButton size="sm" action={named("down", `Bajar ${label}`)} disabled={!isText} />
                    {isText && (
                        <>
                            <ToolButton
                                size="sm"
                                action={named("split", `Partir ${label} por el cursor`)}
                                disabled={!countUnit(unit).text}
                            />
                            <ToolButton size="sm" action={named("join", `Unir ${label} con la anterior`)} />
                            <ToolButton
                                size="sm"
                                action={named("add", `Añadir una unidad después de ${label}`)}
                            />
                        </>
                    )}
                    <ToolButton
                        size="sm"
                        action={named("remove", `Eliminar ${label}`)}
                        disabled={!canRemove(editing.units(), unit)}
                    />
                </>
            )}
        </div>
    );
}

// A part of the text. Drawn again only when something of its own has changed: there may be sixty.
export const Unit = memo(function Unit(props: Props) {
    const { unit, kind, position, label, isReadOnly, edition, editing, limit, outgoing } = props;
    const { id, role } = unit;
    const heading = useTyped(
        unit.heading ?? "",
        (text) => editing.write(id, { heading: text }, "Escribir el titular"),
        edition,
    );
    const { characters, headingCharacters } = countUnit(unit);
    const isChanged = outgoing !== null && outgoing !== characters;
    const isOver =
        (limit > 0 && (outgoing ?? characters) > limit) ||
        (props.headingLimit > 0 && headingCharacters > props.headingLimit);
    const isLine = isMailLine(unit);
    return (
        <li className="pub-unit" data-unit={id} data-own-steps onFocus={() => props.onFocus(id)}>
            <div className="pub-unit__head">
                <h2>{label}</h2>
                {unit.source_ids.length > 0 && (
                    <small>{count(unit.source_ids.length, "fuente", "fuentes")}</small>
                )}
                {!isReadOnly && <Tools {...props} />}
            </div>
            {unit.heading !== undefined && (
                <input
                    {...heading}
                    type="text"
                    className="pub-unit__heading"
                    aria-label={`Titular de ${label}`}
                    placeholder={headingGuidanceOf(kind, role, position)}
                    readOnly={isReadOnly}
                />
            )}
            <GrowingText
                id={`texto-${id}`}
                value={unit.text}
                onChange={({ target }) =>
                    editing.write(id, { text: isLine ? target.value.replace(/\n/g, " ") : target.value })
                }
                rows={rows[role]}
                aria-label={`Texto de ${label}`}
                placeholder={guidanceOf(kind, role, position)}
                readOnly={isReadOnly}
                spellCheck
                lang="es"
                onKeyDown={(event) => {
                    if (isLine && event.key === "Enter" && !event.ctrlKey) event.preventDefault();
                }}
            />
            <div className="pub-unit__foot">
                {props.headingLimit > 0 && (
                    <Counter characters={headingCharacters} limit={props.headingLimit} note="en el titular" />
                )}
                {isChanged && (
                    <Counter characters={characters} note={characters === 1 ? "escrito" : "escritos"} />
                )}
                <Counter
                    characters={outgoing ?? characters}
                    limit={limit}
                    note={
                        isChanged
                            ? role === "ITEM"
                                ? "con la numeración"
                                : "con referencias y declaración"
                            : undefined
                    }
                />
            </div>
            {isOver && (
                <span className="sr-only" role="status">
                    {label} supera el límite de caracteres.
                </span>
            )}
        </li>
    );
});
