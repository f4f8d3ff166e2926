import { memo, useEffect, useRef } from "react";
import { Button } from "../../../kit/Button";
import { SortableList } from "../../../kit/Sortable";
import { Thumbnail } from "./Thumbnail";

export type StripEntry = { id: string; label: string; isHidden: boolean };

type Props = {
    entries: StripEntry[];
    current: string | undefined;
    onSelect: (id: string) => void;
    onMove: (id: string, index: number) => void;
    onAdd: () => void;
};

// The slides of the deck, in their order.
export const Strip = memo(function Strip({ entries, current, onSelect, onMove, onAdd }: Props) {
    const slides = useRef<HTMLDivElement>(null);
    useEffect(() => {
        slides.current?.querySelector(`[data-slide="${current}"]`)?.scrollIntoView({ block: "nearest" });
    }, [current]);
    return (
        <section className="strip" aria-label="Láminas del mazo">
            <div ref={slides} className="strip__slides">
                <SortableList label="Láminas" items={entries} onMove={onMove}>
                    {({ id, label, isHidden }) => (
                        <button
                            type="button"
                            className="strip__slide"
                            aria-current={id === current || undefined}
                            data-slide={id}
                            onClick={() => onSelect(id)}
                        >
                            <Thumbnail id={id} />
                            <span>
                                {label}
                                {isHidden && <span className="muted"> · Oculta</span>}
                            </span>
                        </button>
                    )}
                </SortableList>
            </div>
            <Button icon="plus" onClick={onAdd}>
                Lámina
            </Button>
        </section>
    );
});
