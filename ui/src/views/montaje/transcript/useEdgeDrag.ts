import { type PointerEvent, useMemo, useState } from "react";
import type { CutSuggestion, TimeRange } from "../../../api/contracts";
import type { Cuts } from "./useCuts";
import type { SpokenWord } from "./words";

type Drag = { cut: CutSuggestion; edge: keyof TimeRange; range: TimeRange };

// The edges of a cut are dragged from word to word.
export function useEdgeDrag({ cuts, update }: Cuts) {
    const [drag, setDrag] = useState<Drag | null>(null);
    const shown = useMemo(
        () =>
            drag ? cuts.map((cut) => (cut.id === drag.cut.id ? { ...cut, range: drag.range } : cut)) : cuts,
        [cuts, drag],
    );
    return {
        // With the edge where it is dragged to.
        cuts: shown,
        isDragging: drag !== null,
        start(event: PointerEvent) {
            const { edge, cut: id } = (event.target as HTMLElement).dataset;
            const cut = cuts.find((other) => other.id === id);
            if (!cut || !edge) return false;
            setDrag({ cut, edge: edge as keyof TimeRange, range: cut.range });
            return true;
        },
        move(word: SpokenWord) {
            if (!drag) return;
            const range = { ...drag.cut.range, [drag.edge]: word[drag.edge] };
            if (range.start_ns < range.end_ns) setDrag({ ...drag, range });
        },
        async end() {
            if (drag && drag.range[drag.edge] !== drag.cut.range[drag.edge])
                await update({ id: drag.cut.id, range: drag.range });
            setDrag(null);
        },
    };
}

export type EdgeDrag = ReturnType<typeof useEdgeDrag>;
