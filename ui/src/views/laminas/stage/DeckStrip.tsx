import { useMemo } from "react";
import type { Deck } from "../../../api/contracts";
import { useStable } from "../../../hooks/useStable";
import { useEditor } from "../editing/editor";
import { Strip, type StripEntry } from "./Strip";

// The same list until one of its entries changes, so that a typed letter leaves the strip alone.
function useEntries({ slides }: Deck) {
    const entries = slides.map(
        ({ id, name, hidden }, index): StripEntry => ({
            id,
            label: `${index + 1}. ${name}`,
            isHidden: hidden,
        }),
    );
    const key = JSON.stringify(entries);
    return useMemo(() => JSON.parse(key) as StripEntry[], [key]);
}

// The slides of the open deck.
export function DeckStrip({ onAdd }: { onAdd: () => void }) {
    const { deck, slide, select, moveSlide } = useEditor();
    const entries = useEntries(deck);
    const does = useStable({ select: (id: string) => select(id), move: moveSlide, add: onAdd });
    return (
        <Strip
            entries={entries}
            current={slide?.id}
            onSelect={does.select}
            onMove={does.move}
            onAdd={does.add}
        />
    );
}
