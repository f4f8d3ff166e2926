import { type KeyboardEvent, useRef } from "react";
import { flushSync } from "react-dom";
import { notify } from "../../../hooks/notify";
import { Button, IconButton } from "../../../kit/Button";
import { SortableList } from "../../../kit/Sortable";
import { Switch } from "../../../kit/Toggle";
import { linesOf } from "../../../kit/text";
import { type FormOf, TextControl } from "./fields";
import { useItemIds } from "./useItemIds";

const MOST = 100;

// Written like any list: Enter begins the next point, and Backspace in an empty one goes back to the last.
export function BulletsForm({ content: { items, ordered }, change }: FormOf<"BULLETS">) {
    const area = useRef<HTMLDivElement>(null);
    const ids = useItemIds(items.length);
    const isFull = items.length >= MOST;

    function focus(index: number) {
        area.current?.querySelectorAll<HTMLElement>("input[type=text]")[index]?.focus();
    }

    function insert(index: number, ...added: string[]) {
        const next = items.toSpliced(index, 0, ...added);
        flushSync(() => {
            for (const place of added.keys()) ids.insert(index + place);
            change("Añadir punto", { items: next });
        });
        focus(index + added.length - 1);
    }

    function remove(index: number) {
        flushSync(() => {
            ids.remove(index);
            change("Eliminar punto", { items: items.toSpliced(index, 1) });
        });
        focus(Math.max(0, index - 1));
    }

    // An empty point is what the first line was meant for.
    function paste(index: number, lines: string[]) {
        const isWritten = items[index].trim() !== "";
        const room = MOST - items.length + Number(!isWritten);
        if (lines.length > room)
            notify.warn(
                `Una lista admite ${MOST} puntos`,
                `No se han pegado las últimas ${lines.length - room} líneas de ${lines.length}.`,
            );
        const [first, ...rest] = lines.slice(0, room);
        if (first === undefined) return;
        if (isWritten) return insert(index + 1, first, ...rest);
        const next = items.toSpliced(index, 1, first, ...rest);
        flushSync(() => {
            for (const place of rest.keys()) ids.insert(index + 1 + place);
            change("Añadir puntos", { items: next });
        });
        focus(index + rest.length);
    }

    function onKeyDown(event: KeyboardEvent, index: number) {
        if (event.nativeEvent.isComposing) return;
        if (event.key === "Enter" && !isFull) insert(index + 1, "");
        else if (event.key === "Backspace" && !items[index] && items.length > 1) remove(index);
        else return;
        event.preventDefault();
    }

    return (
        <div ref={area} className="vm-stack">
            <SortableList
                label="Puntos"
                isForm
                items={items.map((_, index) => ({
                    id: ids.ids[index],
                    label: `punto ${index + 1}`,
                    index,
                }))}
                onMove={(id, index) => {
                    const from = ids.ids.indexOf(id);
                    ids.move(id, index);
                    change("Mover punto", {
                        items: items.toSpliced(from, 1).toSpliced(index, 0, items[from]),
                    });
                }}
            >
                {({ index }) => (
                    // biome-ignore lint/a11y/noStaticElementInteractions: the field inside is what is worked with
                    <div
                        className="panel-item"
                        onKeyDown={(event) => {
                            if (event.target instanceof HTMLInputElement) onKeyDown(event, index);
                        }}
                        onPaste={(event) => {
                            const lines = linesOf(event.clipboardData.getData("text/plain")).filter((line) =>
                                line.trim(),
                            );
                            if (lines.length < 2) return;
                            // A field of one line would join them.
                            event.preventDefault();
                            paste(index, lines);
                        }}
                    >
                        <TextControl
                            label={`Punto ${index + 1}`}
                            hideLabel
                            value={items[index]}
                            onChange={(text) =>
                                change("Escribir punto", { items: items.with(index, text) }, `punto ${index}`)
                            }
                        />
                        <IconButton
                            decides
                            size="sm"
                            icon="x"
                            label={`Eliminar punto ${index + 1}`}
                            onClick={() => remove(index)}
                        />
                    </div>
                )}
            </SortableList>
            <Button size="sm" icon="plus" disabled={isFull} onClick={() => insert(items.length, "")}>
                Añadir punto
            </Button>
            {isFull && <p className="muted">Una lista admite {MOST} puntos.</p>}
            <Switch
                label="Lista numerada"
                checked={ordered}
                onCheckedChange={(next) => change("Numerar la lista", { ordered: next })}
            />
        </div>
    );
}
