import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from "react";
import { Field, type FieldText } from "./Field";
import { useUnread } from "./unread";
import "./parsed-field.css";

type Props<Value> = FieldText & {
    value: Value;
    onChange: (value: Value) => void;
    format: (value: Value) => string;
    // Nothing when the text can't be read.
    parse: (text: string) => Value | null;
    // What the arrow keys make of the value; with Shift, in larger steps.
    step?: (value: Value, direction: 1 | -1, large: boolean) => Value;
    // Said when the text can't be read.
    complaint: string | ((text: string) => string | false);
    placeholder?: string;
    disabled?: boolean;
    className?: string;
    // Stands behind the text, inside the field.
    after?: ReactNode;
};

// A field for a value that has a text form. What is typed counts when the user is done with it. A text that can't be
// read stays to be corrected, wherever he goes meanwhile; the last value holds until then, and no form is sent with it.
export function ParsedField<Value>({
    value,
    onChange,
    format,
    parse,
    step,
    complaint,
    placeholder,
    disabled,
    after,
    error,
    ...text
}: Props<Value>) {
    const shown = format(value);
    const [typed, setTyped] = useState<string | null>(null);
    const last = useRef(() => {});
    // Whoever opens something else by a key or a shortcut leaves the field without a word to it. This comes before the
    // field forgets what it could not read.
    useEffect(() => () => last.current(), []);
    const unread = useUnread(text.label, shown);

    function accept() {
        if (typed === null) return;
        setTyped(null);
        const read = parse(typed.trim());
        if (read === null) {
            const wrong = typeof complaint === "string" ? complaint : complaint(typed.trim());
            return unread.keep(typed, wrong || "");
        }
        unread.forget();
        if (format(read) !== shown) onChange(read);
    }
    useEffect(() => {
        last.current = accept;
    });

    function onKeyDown(event: KeyboardEvent) {
        if (event.key === "Enter") accept();
        const direction = { ArrowUp: 1, ArrowDown: -1 }[event.key] as 1 | -1 | undefined;
        if (event.key === "Escape" && (typed !== null || unread.now)) {
            // Takes back what was typed, and closes no dialog.
            event.preventDefault();
            setTyped(null);
            unread.forget();
        }
        if (!direction || !step || event.altKey || event.ctrlKey) return;
        event.preventDefault();
        const from = typed === null ? value : (parse(typed.trim()) ?? value);
        setTyped(null);
        unread.forget();
        onChange(step(from, direction, event.shiftKey));
    }

    return (
        <Field {...text} error={unread.now?.complaint ?? error}>
            {(ties) => (
                <span className="vm-parsed">
                    <input
                        {...ties}
                        type="text"
                        className="vm-input"
                        data-unread={unread.now && ""}
                        disabled={disabled}
                        placeholder={placeholder}
                        spellCheck={false}
                        autoComplete="off"
                        value={typed ?? unread.now?.text ?? shown}
                        onChange={(event) => setTyped(event.target.value)}
                        onBlur={accept}
                        onKeyDown={onKeyDown}
                    />
                    {after}
                </span>
            )}
        </Field>
    );
}
