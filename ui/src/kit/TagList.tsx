import { useRef, useState } from "react";
import { Button } from "./Button";
import { Field } from "./Field";
import { Icon } from "./Icon";
import { linesOf } from "./text";
import "./tag-list.css";

type Props = {
    label: string;
    hint?: string;
    items: string[];
    onChange: (items: string[]) => void;
    placeholder?: string;
    disabled?: boolean;
    // Where several can be written at once, such as parted with commas.
    read?: (text: string) => string[];
};

const asOne = (text: string) => [text];

const isSame = (one: string, other: string) => one.toLocaleLowerCase("es") === other.toLocaleLowerCase("es");

// A list of short texts that the user writes one by one.
export function TagList({ label, hint, items, onChange, placeholder, disabled, read = asOne }: Props) {
    const [text, setText] = useState("");
    const field = useRef<HTMLInputElement>(null);
    const item = text.trim();

    function take(texts: string[]) {
        const next = [...items];
        for (const text of texts
            .flatMap(read)
            .map((one) => one.trim())
            .filter(Boolean))
            if (!next.some((known) => isSame(known, text))) next.push(text);
        if (next.length > items.length) onChange(next);
    }

    function add() {
        take([text]);
        setText("");
    }

    function remove(removed: string) {
        onChange(items.filter((other) => other !== removed));
        field.current?.focus();
    }

    return (
        <div className="vm-tags">
            <Field label={label} hint={hint}>
                {(ties) => (
                    // biome-ignore lint/a11y/noStaticElementInteractions: what is inside takes the focus
                    <span
                        className="vm-tags__entry"
                        onBlur={({ currentTarget, target, relatedTarget }) => {
                            // A look at another window doesn't leave the field.
                            const isLeft = target !== document.activeElement;
                            if (isLeft && !currentTarget.contains(relatedTarget)) add();
                        }}
                    >
                        <input
                            {...ties}
                            {...{ placeholder, disabled }}
                            ref={field}
                            type="text"
                            className="vm-input"
                            value={text}
                            onChange={(event) => setText(event.target.value)}
                            // Lines that are pasted are a list already.
                            onPaste={(event) => {
                                const lines = linesOf(event.clipboardData.getData("text/plain"));
                                if (lines.filter((line) => line.trim()).length < 2) return;
                                event.preventDefault();
                                take(lines);
                            }}
                            onKeyDown={(event) => {
                                if (event.key !== "Enter" || event.nativeEvent.isComposing) return;
                                event.preventDefault();
                                add();
                            }}
                        />
                        <Button
                            disabled={disabled || !item}
                            onClick={() => {
                                add();
                                field.current?.focus();
                            }}
                        >
                            Añadir
                        </Button>
                    </span>
                )}
            </Field>
            {items.length > 0 && (
                <ul className="vm-row" aria-label={`${label} (lista)`}>
                    {items.map((entry) => (
                        <li key={entry} className="vm-tags__item">
                            {entry}
                            <button
                                type="button"
                                disabled={disabled}
                                aria-label={`Quitar «${entry}»`}
                                onClick={() => remove(entry)}
                            >
                                <Icon name="x" size={12} />
                            </button>
                        </li>
                    ))}
                </ul>
            )}
        </div>
    );
}
