import { useRef } from "react";
import { IconButton } from "./Button";
import { Icon } from "./Icon";
import "./search-field.css";

type Props = { label: string; value: string; onChange: (value: string) => void; placeholder?: string };

// Filters what stands below it with every letter.
export function SearchField({ label, value, onChange, placeholder = label }: Props) {
    const field = useRef<HTMLInputElement>(null);
    function clear() {
        onChange("");
        field.current?.focus();
    }
    return (
        <search className="vm-search">
            <Icon name="search" />
            <input
                ref={field}
                type="text"
                className="vm-input"
                aria-label={label}
                placeholder={placeholder}
                spellCheck={false}
                value={value}
                onChange={(event) => onChange(event.target.value)}
                onKeyDown={(event) => {
                    if (event.key !== "Escape" || !value) return;
                    event.preventDefault();
                    clear();
                }}
            />
            {value && <IconButton size="sm" icon="x" label="Borrar la búsqueda" onClick={clear} />}
        </search>
    );
}
