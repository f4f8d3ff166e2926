import { type ChangeEvent, useState } from "react";

type Field = HTMLInputElement | HTMLTextAreaElement;

// For a field whose text comes back from elsewhere, tidied or a moment later: while the user writes in it, it shows
// what was typed. What he takes back has another edition, and shows at once.
export function useTyped(value: string, onChange: (text: string) => void, edition = 0) {
    const [typed, setTyped] = useState<{ text: string; edition: number } | null>(null);
    return {
        value: typed?.edition === edition ? typed.text : value,
        onChange({ target }: ChangeEvent<Field>) {
            setTyped({ text: target.value, edition });
            onChange(target.value);
        },
        onBlur: () => setTyped(null),
    };
}
