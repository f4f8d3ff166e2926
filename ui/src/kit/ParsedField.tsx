import { type KeyboardEvent, type ReactNode, useState } from "react";
import { Field, type FieldText } from "./Field";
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
    complaint: string | ((text: string) => string);
    placeholder?: string;
    disabled?: boolean;
    className?: string;
    // Stands behind the text, inside the field.
    after?: ReactNode;
};

// A field for a value that has a text form. What is typed counts when the user is done with it; a text that can't be
// read stays to be corrected, and the last value holds until then.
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
    const [typed, setTyped] = useState<string | null>(null);
    const [isUnreadable, setIsUnreadable] = useState(false);

    // A value that comes from elsewhere takes the place of a text that can't be read.
    const shown = format(value);
    const [known, setKnown] = useState(shown);
    if (known !== shown) {
        setKnown(shown);
        if (isUnreadable) setTyped(null);
        setIsUnreadable(false);
    }

    function accept() {
        if (typed === null) return;
        const read = parse(typed.trim());
        setIsUnreadable(read === null);
        if (read === null) return;
        setTyped(null);
        if (format(read) !== shown) onChange(read);
    }

    function onKeyDown(event: KeyboardEvent) {
        if (event.key === "Enter") accept();
        const direction = { ArrowUp: 1, ArrowDown: -1 }[event.key] as 1 | -1 | undefined;
        if (event.key === "Escape" && typed !== null) {
            // Takes back what was typed, and closes no dialog.
            event.preventDefault();
            setTyped(null);
            setIsUnreadable(false);
        }
        if (!direction || !step) return;
        event.preventDefault();
        const from = typed === null ? value : (parse(typed.trim()) ?? value);
        setTyped(null);
        setIsUnreadable(false);
        onChange(step(from, direction, event.shiftKey));
    }

    const complaintAbout = (unread: string) =>
        typeof complaint === "string" ? complaint : complaint(unread);
    return (
        <Field {...text} error={error ?? (isUnreadable && complaintAbout(typed ?? ""))}>
            {(ties) => (
                <span className="vm-parsed">
                    <input
                        {...ties}
                        type="text"
                        className="vm-input"
                        disabled={disabled}
                        placeholder={placeholder}
                        spellCheck={false}
                        autoComplete="off"
                        value={typed ?? shown}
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
