import { useDeferredValue, useMemo } from "react";
import { useMethod } from "../../../hooks/useMethod";
import { measure } from "../text/measure";
import { isMailLine, labelsOf } from "../text/units";
import type { Draft } from "./draft";

const noReferences = { references: [], coi_statements: [] };

// How long the text is, what its parts are called, and what the backend finds in it.
export function useMeasured(id: string, draft: Draft) {
    const checking = useMethod(
        "editorial.publication_check",
        { piece_id: id },
        { changes: ["piece", "script", "source", "conflict"] },
    );
    const check = checking.data;

    // All but the letters themselves may come a moment later.
    const shown = useDeferredValue(draft);
    const measured = useMemo(
        () =>
            measure(shown.stored.rules, shown.units, {
                ...(check ?? noReferences),
                include_references: shown.include_references,
                include_coi: shown.include_coi,
                number_units: shown.number_units,
            }),
        [shown, check],
    );
    const { kind } = draft.stored.rules;
    const labels = useMemo(() => labelsOf(kind, shown.units), [kind, shown.units]);
    return { checking, measured, labels, parts: shown.units.filter((unit) => !isMailLine(unit)) };
}
