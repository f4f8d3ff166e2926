import { type ChangeEvent, useState } from "react";

type Field = HTMLInputElement | HTMLTextAreaElement;

// For a field whose text comes back from elsewhere, tidied or a moment later: while the user writes in it, it shows
// what was typed.
export function useTyped(value: string, onChange: (text: string) => void) {
    const [typed, setTyped] = useState<string | null>(null);
    return {
        value: typed ?? value,
        onChange({ target }: ChangeEvent<Field>) {
            setTyped(target.value);
            onChange(target.value);
        },
        onBlur: () => setTyped(null),
    };
}
