import type { IdeaOrigin, IdeaStatus, PieceKind } from "../../api/contracts";
import { useKept } from "../../hooks/useKept";
import { useMethod } from "../../hooks/useMethod";
import { pieceKinds } from "../../labels/pieces";

type Filters = { status: IdeaStatus | ""; line: string; origin: IdeaOrigin | "" };

// What the board shows. The line counts in the other tabs too.
export const useFilters = () => useKept<Filters>("filtros", { status: "NEW", line: "", origin: "" });

export const kindOptions = (Object.keys(pieceKinds) as PieceKind[]).map((value) => ({
    value,
    label: pieceKinds[value].label,
}));

// Those that one can choose: archived ones aren't offered.
export function useLines() {
    const lines = useMethod("store.lines", {}, { changes: ["line"] }).data ?? [];
    return lines.filter(({ archived }) => !archived).map(({ id, name }) => ({ value: id, label: name }));
}

export const useFeeds = () =>
    useMethod("library.feeds_status", {}, { changes: ["idea", "line", "connection"] });
