import type { SourceRecord } from "../../../api/contracts";
import { shortReference } from "../../../features/sources/references";
import { joinSources } from "../../../features/writing/units";
import { notify } from "../../../hooks/notify";
import { type Editing, textFieldOf } from "./usePublication";

// Where the author was writing, in the place of what is selected there; else at the end of the unit.
export function cite(editing: Editing, id: string | null, isFocused: boolean, source: SourceRecord) {
    const unit = editing.units().find((other) => other.id === id);
    if (!unit) return;
    const field = isFocused ? textFieldOf(unit.id) : null;
    const [start, end] = [field?.selectionStart, field?.selectionEnd].map(
        (place) => place ?? unit.text.length,
    );
    const before = unit.text.slice(0, start);
    const text = `${before}${/\S$/.test(before) ? " " : ""}(${shortReference(source)})`;
    editing.write(
        unit.id,
        {
            text: text + unit.text.slice(end),
            source_ids: joinSources(unit.source_ids, [source.id]),
        },
        "Insertar una cita",
    );
    editing.goTo({ id: unit.id, at: text.length });
    notify.ok("Cita insertada", "Edítala como cualquier otro texto: la referencia completa va aparte.");
}
