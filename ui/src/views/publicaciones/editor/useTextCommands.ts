import type { RefObject } from "react";
import { isEmpty } from "../../../features/writing/units";
import { useCommands } from "../../../hooks/commands";
import { takeFocus } from "../../../kit/focus";
import { textCommands } from "../commands";
import type { Measured } from "../text/measure";
import { addUnit, joinUnit, moveUnit, removeUnit, splitUnit } from "../text/units";
import { isOffered } from "./desk";
import type { Draft } from "./draft";
import type { PublicationActions } from "./useActions";
import type { AiHelp } from "./useAiHelp";
import { type OpenPublication, textFieldOf } from "./usePublication";

export type DialogName = "vary" | "export" | "link";

type Around = {
    measured: Measured;
    actions: PublicationActions;
    ai: AiHelp;
    // In which the author wrote last.
    lastUnit: RefObject<string | null>;
    // Asks before a unit with a text goes.
    askToRemove: (unit: string) => void;
    show: (dialog: DialogName) => void;
    toggleTools: () => void;
    onBack: () => void;
};

// What can be done with the open publication now, and with the unit in which the author writes.
export function useTextCommands(
    { document, editing }: OpenPublication,
    { stored: { piece, rules }, audience }: Draft,
    { measured, actions, ai, lastUnit, askToRemove, show, toggleTools, onBack }: Around,
) {
    const isReadOnly = piece.status === "ARCHIVED";
    const change = !isReadOnly && !document.isLocked;
    const canLeave = measured.units > 0 && !isReadOnly;
    const onUnit = (run: (unit: string) => unknown) =>
        change &&
        (() => {
            const [first, second] = editing.units();
            const unit = lastUnit.current ?? (second ? null : first?.id);
            if (unit) run(unit);
            else if (first) takeFocus(textFieldOf(first.id));
        });
    const inParts = rules.multi_unit;
    return useCommands(textCommands, {
        undo: change && document.undo && editing.undo,
        redo: change && document.redo && editing.redo,
        rewrite:
            isOffered(ai.status, "REWRITE") &&
            !ai.busy &&
            onUnit((unit) => ai.ask({ kind: "REWRITE", unit_id: unit, audience })),
        up: inParts && onUnit((unit) => editing.edit("Mover", (all) => moveUnit(all, unit, -1))),
        down: inParts && onUnit((unit) => editing.edit("Mover", (all) => moveUnit(all, unit, 1))),
        split:
            inParts &&
            onUnit((unit) => {
                const at = textFieldOf(unit)?.selectionStart;
                editing.edit("Partir", (all) => splitUnit(all, unit, at ?? Number.POSITIVE_INFINITY));
            }),
        join: inParts && onUnit((unit) => editing.edit("Unir", (all) => joinUnit(all, unit))),
        add: inParts && onUnit((unit) => editing.edit("Añadir", (all) => addUnit(rules.kind, all, unit))),
        remove:
            inParts &&
            onUnit((unit) => {
                const one = editing.units().find((other) => other.id === unit);
                if (!one) return;
                if (isEmpty(one)) editing.edit("Eliminar una unidad", (all) => removeUnit(all, unit));
                else if (removeUnit(editing.units(), unit)) askToRemove(unit);
            }),
        link: !isReadOnly && (() => show("link")),
        tools: toggleTools,
        copy: canLeave && actions.copy.run,
        save: canLeave && (() => show("export")),
        vary: canLeave && (() => show("vary")),
        archive: !isReadOnly && (() => actions.setStatus.run("ARCHIVED")),
        back: onBack,
    });
}
