import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { useNavigate } from "react-router";
import { setPaletteOpen } from "../hooks/program";
import { useAction } from "../hooks/useAction";
import { Modal } from "../kit/Dialog";
import { Icon } from "../kit/Icon";
import { Key, Keys } from "../kit/Key";
import { type PaletteItem, usePaletteItems } from "./paletteItems";
import "./palette.css";

type OptionProps = {
    item: PaletteItem;
    id: string;
    selected: boolean;
    onSelect: () => void;
    onOpen: () => void;
};

function Option({ item, id, selected, onSelect, onOpen }: OptionProps) {
    return (
        // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the field, which names the selected option
        // biome-ignore lint/a11y/useKeyWithClickEvents: the field takes the keys
        <div
            role="option"
            id={id}
            aria-selected={selected}
            className="palette-item"
            onMouseMove={onSelect}
            onClick={onOpen}
        >
            <Icon name={item.icon} />
            <span className="palette-title">{item.title}</span>
            <span className="palette-subtitle">{item.subtitle}</span>
            {selected && <Key>↵</Key>}
        </div>
    );
}

export function Palette() {
    const navigate = useNavigate();
    const [query, setQuery] = useState("");
    const [chosen, setChosen] = useState(0);
    const list = useRef<HTMLDivElement>(null);
    const { items, isSearching } = usePaletteItems(query);
    const selected = Math.min(chosen, items.length - 1);
    const close = () => setPaletteOpen(false);

    const open = useAction(async (item: PaletteItem) => {
        const address = await item.address?.();
        close();
        if (address) navigate(address);
        else await item.run?.();
    });

    useEffect(() => {
        list.current?.querySelector(`#palette-${selected}`)?.scrollIntoView({ block: "nearest" });
    }, [selected]);

    function onKeyDown(event: KeyboardEvent) {
        const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
        if (step === undefined && event.key !== "Enter") return;
        event.preventDefault();
        const item = items[selected];
        if (!item) return;
        if (step === undefined) void open.run(item);
        else setChosen((selected + step + items.length) % items.length);
    }

    return (
        <Modal
            className="palette"
            aria-label="Buscar y ejecutar acciones"
            onClose={close}
            // The dialog itself is only hit beside its content, on the backdrop.
            onMouseDown={(event) => event.target === event.currentTarget && close()}
        >
            <div className="palette-box">
                <div className="palette-entry">
                    <Icon name="search" size={18} />
                    <input
                        type="text"
                        role="combobox"
                        aria-expanded
                        aria-controls="palette-list"
                        aria-activedescendant={items.length ? `palette-${selected}` : undefined}
                        aria-autocomplete="list"
                        aria-label="Buscar guiones, fuentes, proyectos o ir a un módulo"
                        placeholder="Buscar guiones, fuentes, proyectos o ir a un módulo…"
                        spellCheck={false}
                        value={query}
                        onChange={(event) => {
                            setQuery(event.target.value);
                            setChosen(0);
                        }}
                        onKeyDown={onKeyDown}
                    />
                </div>
                <div
                    className="palette-list"
                    role="listbox"
                    id="palette-list"
                    aria-label="Resultados"
                    ref={list}
                    // The focus stays in the field, whatever is clicked.
                    onMouseDown={(event) => event.preventDefault()}
                >
                    {[...new Set(items.map(({ group }) => group))].map((group) => (
                        <div key={group} role="group" aria-label={group}>
                            <p aria-hidden>{group}</p>
                            {items.map((item, index) =>
                                item.group === group ? (
                                    <Option
                                        key={item.key}
                                        item={item}
                                        id={`palette-${index}`}
                                        selected={index === selected}
                                        onSelect={() => setChosen(index)}
                                        onOpen={() => open.run(item)}
                                    />
                                ) : null,
                            )}
                        </div>
                    ))}
                </div>
                {items.length === 0 && (
                    <p className="palette-none" role="status">
                        {isSearching
                            ? "\u00a0"
                            : `Sin resultados para «${query}». La búsqueda es local: solo encuentra lo guardado en este equipo.`}
                    </p>
                )}
                <p className="palette-foot">
                    <span>
                        <Keys>↑ ↓</Keys>moverse
                    </span>
                    <span>
                        <Key>↵</Key> abrir
                    </span>
                    <span>
                        <Key>Esc</Key> cerrar
                    </span>
                </p>
            </div>
        </Modal>
    );
}
