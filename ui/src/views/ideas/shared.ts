import { useMemo } from "react";
import type { IdeaOrigin, IdeaStatus, PieceKind } from "../../api/contracts";
import { useKept } from "../../hooks/useKept";
import { useMethod } from "../../hooks/useMethod";
import { inForce } from "../../kit/inForce";
import { pieceKinds } from "../../labels/pieces";

type Filters = { status: IdeaStatus | ""; line: string; origin: IdeaOrigin | "" };

// What the board shows. The line counts in the other tabs too.
export function useFilters() {
    const [filters, setFilters] = useKept<Filters>("filtros", { status: "NEW", line: "", origin: "" });
    const line = inForce(filters.line, useLines());
    return [useMemo(() => ({ ...filters, line }), [filters, line]), setFilters] as const;
}

export const kindOptions = (Object.keys(pieceKinds) as PieceKind[]).map((value) => ({
    value,
    label: pieceKinds[value].label,
}));

// Those that one can choose: archived ones aren't offered, unless it is the one that holds. Nothing until they are known.
export function useLines(chosen?: string) {
    const { data } = useMethod("store.lines", {}, { changes: ["line"] });
    return data
        ?.filter(({ id, archived }) => !archived || id === chosen)
        .map(({ id, name }) => ({ value: id, label: name }));
}

export const useFeeds = () =>
    useMethod("library.feeds_status", {}, { changes: ["idea", "line", "connection"] });

// The idea that was added last, until it is shown: whoever added it goes on writing there.
export const useAdded = () => useKept<string | null>("añadida", null);
