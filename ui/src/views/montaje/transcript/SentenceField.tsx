import { type KeyboardEvent, useEffect, useLayoutEffect, useRef } from "react";

type Props = {
    text: string;
    onSave: (text: string) => void;
    // Whether by a key, after which the focus needs a place.
    onClose: (isByKey: boolean) => void;
};

// As high as its text. The program's window doesn't know how to do that by itself.
function grow(field: HTMLTextAreaElement) {
    field.style.height = "auto";
    field.style.height = `${field.scrollHeight + field.offsetHeight - field.clientHeight}px`;
}

// One sentence while it is corrected. However it is left, what was typed counts; only Escape gives it up.
export function SentenceField({ text, onSave, onClose }: Props) {
    const field = useRef<HTMLTextAreaElement>(null);
    const isGivenUp = useRef(false);
    const save = useRef(() => {});
    useEffect(() => {
        save.current = () => {
            const typed = field.current?.value.split(/\s+/).filter(Boolean).join(" ");
            // What was said can be cut, but not made unsaid.
            if (typed && typed !== text && !isGivenUp.current) onSave(typed);
        };
    });
    useLayoutEffect(() => {
        if (field.current) grow(field.current);
        field.current?.focus();
        // The program closes: before the others, since it then waits for what is unsaved.
        const closing = new AbortController();
        for (const type of ["beforeunload", "vellamor://closing"])
            window.addEventListener(type, () => save.current(), { capture: true, signal: closing.signal });
        return () => {
            closing.abort();
            save.current();
        };
    }, []);

    function onKeyDown(event: KeyboardEvent) {
        event.stopPropagation();
        if (event.key !== "Enter" && event.key !== "Escape") return;
        event.preventDefault();
        isGivenUp.current = event.key === "Escape";
        onClose(true);
    }

    return (
        <textarea
            ref={field}
            aria-label="Texto de la frase"
            className="vm-input vm-textarea transcript__field"
            rows={1}
            defaultValue={text}
            onInput={(event) => grow(event.currentTarget)}
            onBlur={() => onClose(false)}
            onKeyDown={onKeyDown}
        />
    );
}
