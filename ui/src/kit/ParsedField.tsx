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
    // Stands behind the text, inside the field. It is given what takes a value that is chosen there, in place of all
    // that was typed.
    after?: ReactNode | ((take: (value: Value) => void) => ReactNode);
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

    const complaintAbout = (text: string) =>
        (typeof complaint === "string" ? complaint : complaint(text.trim())) || "";
    // Goes as soon as it is put right.
    const isPutRight = typed !== null && parse(typed.trim()) !== null;
    const wrong = unread.now && !isPutRight && complaintAbout(typed ?? unread.now.text);

    function accept() {
        if (typed === null) return;
        setTyped(null);
        const read = parse(typed.trim());
        if (read === null) return unread.keep(typed, complaintAbout(typed));
        unread.forget();
        if (format(read) !== shown) onChange(read);
    }
    useEffect(() => {
        last.current = accept;
    });

    function take(chosen: Value) {
        setTyped(null);
        unread.forget();
        onChange(chosen);
    }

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
        const written = typed ?? unread.now?.text;
        const from = written === undefined ? value : parse(written.trim());
        // Nobody can tell what comes after what can't be read.
        if (from === null) return accept();
        take(step(from, direction, event.shiftKey));
    }

    return (
        <Field {...text} error={wrong || error}>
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
                    {typeof after === "function" ? after(take) : after}
                </span>
            )}
        </Field>
    );
}
