import { useRef } from "react";
import { useAutosave } from "./useAutosave";
import { useTyped } from "./useTyped";

// A text that is saved when the user leaves it, however he does so: by the next field, another view or the end of the
// program. While he stays it is saved now and then.
const pace = { pause: 3_000, longest: 4_500 };

export function useSavedText(record: string, value: string, save: (text: string) => Promise<unknown>) {
    const autosave = useAutosave(record, save, pace);
    const isTyping = useRef(false);
    const typed = useTyped(value, (text) => {
        isTyping.current = true;
        autosave.change(text);
    });
    async function onBlur() {
        if (!isTyping.current) return;
        isTyping.current = false;
        // What was typed stays in sight until the stored text is there, or as long as the user has come back and types on.
        // What fails is told, and tried again.
        await autosave.flush().then(
            () => isTyping.current || typed.onBlur(),
            () => {},
        );
    }
    return { value: typed.value, onChange: typed.onChange, onBlur };
}
