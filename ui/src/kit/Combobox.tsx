import { type KeyboardEvent, useEffect, useId, useRef, useState } from "react";
import { Field, type FieldText, type Option } from "./Field";
import { Icon } from "./Icon";
import { place } from "./place";
import { say } from "./say";
import { plainText } from "./text";
import "./popover.css";
import "./search-field.css";

type Props<Value extends string> = FieldText & {
    options: Option<Value>[];
    value: Value | null;
    onChange: (value: Value) => void;
    placeholder?: string;
    disabled?: boolean;
    // For options that come from elsewhere: told what is typed, and shows what it is given.
    onSearch?: (text: string) => void;
    isSearching?: boolean;
};

const NONE = "Nada coincide con lo escrito.";

// One of many options, found by typing some of its letters. Nothing is chosen before Enter or a click, so it also stands
// where Select would not do: there the arrows choose every option that they pass, with all that follows from it.
export function Combobox<Value extends string>({
    options,
    value,
    onChange,
    placeholder,
    disabled,
    onSearch,
    isSearching,
    ...field
}: Props<Value>) {
    const listId = useId();
    const input = useRef<HTMLInputElement>(null);
    const list = useRef<HTMLDivElement>(null);
    const [typed, setTyped] = useState<string | null>(null);
    const [active, setActive] = useState(0);
    const isOpen = typed !== null;
    const matching =
        onSearch || !typed
            ? options
            : options.filter(({ label }) => plainText(label).includes(plainText(typed.trim())));
    const chosen = options.find((option) => option.value === value);
    const isInVain = Boolean(typed) && matching.length === 0 && !isSearching;
    useEffect(() => {
        if (isInVain) say(NONE);
    }, [isInVain]);

    useEffect(() => {
        const element = list.current;
        const field = input.current;
        if (!isOpen || !element || !field) return;
        const arrange = () => {
            const box = field.getBoundingClientRect();
            element.style.setProperty("--width", `${box.width}px`);
            place(element, box);
        };
        element.showPopover();
        // It has a size now, and another one with every letter.
        const sizes = new ResizeObserver(arrange);
        sizes.observe(element);
        window.addEventListener("scroll", arrange, { capture: true, passive: true });
        return () => {
            window.removeEventListener("scroll", arrange, { capture: true });
            sizes.disconnect();
            element.hidePopover();
        };
    }, [isOpen]);

    useEffect(() => {
        list.current?.querySelector("[data-active]")?.scrollIntoView({ block: "nearest" });
    });

    function open(text: string) {
        setTyped(text);
        setActive(
            text
                ? 0
                : Math.max(
                      0,
                      options.findIndex((option) => option.value === value),
                  ),
        );
        onSearch?.(text);
    }

    function choose(option: Option<Value> | undefined) {
        if (!option || option.disabled) return;
        setTyped(null);
        if (option.value !== value) onChange(option.value);
    }

    function onKeyDown(event: KeyboardEvent) {
        const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
        if (step) {
            event.preventDefault();
            if (isOpen) setActive((active + step + matching.length) % Math.max(1, matching.length));
            else open("");
        } else if (event.key === "Enter" && isOpen) {
            event.preventDefault();
            choose(matching[active]);
        } else if (event.key === "Escape" && isOpen) {
            event.preventDefault();
            setTyped(null);
        }
    }

    return (
        <Field {...field}>
            {(ties) => (
                <span className="vm-select">
                    <input
                        {...ties}
                        ref={input}
                        type="text"
                        role="combobox"
                        className="vm-input"
                        aria-expanded={isOpen}
                        aria-controls={listId}
                        aria-autocomplete="list"
                        aria-activedescendant={isOpen && matching[active] ? `${listId}-${active}` : undefined}
                        disabled={disabled}
                        placeholder={chosen?.label ?? placeholder}
                        autoComplete="off"
                        spellCheck={false}
                        value={typed ?? chosen?.label ?? ""}
                        onChange={({ target, nativeEvent }) => {
                            // Behind what was chosen last, a letter begins anew.
                            const letters = !isOpen && (nativeEvent as InputEvent).data;
                            open(letters || target.value);
                        }}
                        onClick={() => (isOpen ? !typed && setTyped(null) : open(""))}
                        onBlur={() => setTyped(null)}
                        onKeyDown={onKeyDown}
                    />
                    <Icon name="chevronDown" />
                    <div
                        ref={list}
                        popover="manual"
                        role="listbox"
                        id={listId}
                        aria-label="Opciones"
                        className="vm-popover vm-combobox__list"
                        onMouseDown={(event) => event.preventDefault()}
                    >
                        {isOpen &&
                            matching.map((option, index) => (
                                // biome-ignore lint/a11y/useFocusableInteractive: the field names the active one
                                // biome-ignore lint/a11y/useKeyWithClickEvents: the field takes the keys
                                <div
                                    key={option.value}
                                    role="option"
                                    id={`${listId}-${index}`}
                                    aria-selected={option.value === value}
                                    aria-disabled={option.disabled}
                                    data-active={index === active || undefined}
                                    onMouseMove={() => setActive(index)}
                                    onClick={() => choose(option)}
                                >
                                    {option.label}
                                </div>
                            ))}
                        {isOpen && matching.length === 0 && (
                            // biome-ignore lint/a11y/useFocusableInteractive: it can't be chosen
                            <div role="option" aria-disabled aria-selected={false}>
                                {isSearching ? "Buscando…" : NONE}
                            </div>
                        )}
                    </div>
                </span>
            )}
        </Field>
    );
}
