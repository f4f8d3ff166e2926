import { AddSource } from "../../../features/sources/adding/AddSource";
import { joinSources } from "../../../features/writing/units";
import { notify } from "../../../hooks/notify";
import { useDesk } from "../editor/desk";
import { isMailLine } from "../text/units";

// Links sources with the unit in which the author writes.
export function LinkSource({ onClose }: { onClose: () => void }) {
    const { draft, active, labels, editing } = useDesk();

    function link(source: string) {
        const unit = editing.units().find((other) => other.id === active);
        if (unit)
            editing.write(
                unit.id,
                { source_ids: joinSources(unit.source_ids, [source]) },
                "Vincular una fuente",
            );
    }

    return (
        <AddSource
            tab="biblioteca"
            several
            linked={draft.units.find((unit) => unit.id === active)?.source_ids}
            onPick={(source) => {
                link(source.id);
                const where =
                    draft.units.filter((unit) => !isMailLine(unit)).length > 1
                        ? `A ${labels.get(active ?? "")}.`
                        : "Aparecerá en las referencias de la pieza.";
                notify.ok("Fuente vinculada", `«${source.title || "(sin título)"}». ${where}`);
            }}
            onClose={onClose}
        />
    );
}
