import { useEffect, useRef } from "react";
import { IconButton } from "../../kit/Button";
import { FieldsOf } from "../../kit/unread";
import { ValidText } from "../../kit/ValidText";
import { useEditor } from "./editing/editor";

const LONGEST_TITLE = 200;

// Without a new title the last one stays: no save takes a deck without one.
function checkTitle(title: string) {
    if (!title.trim()) return "El mazo necesita un título.";
    return title.length > LONGEST_TITLE && `Caben ${LONGEST_TITLE} caracteres.`;
}

export function DeckTitle({ onClose }: { onClose: () => void }) {
    const { deck, change } = useEditor();

    // Whoever has just made a deck goes on writing, and its title is all there is to write in.
    const place = useRef<HTMLDivElement>(null);
    const wasEmpty = useRef(deck.slides.length === 0);
    useEffect(() => {
        if (wasEmpty.current) place.current?.querySelector("input")?.focus();
    }, []);

    return (
        <div ref={place} className="deck-title">
            <IconButton icon="arrowLeft" label="Volver a todos los mazos" onClick={onClose} />
            <FieldsOf value={deck.id}>
                <ValidText
                    label="Título del mazo"
                    hideLabel
                    value={deck.title}
                    check={checkTitle}
                    onChange={(title) =>
                        change("Escribir título del mazo", (last) => ({ ...last, title }), "título")
                    }
                />
            </FieldsOf>
        </div>
    );
}
