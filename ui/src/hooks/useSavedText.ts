import { type ChangeEvent, useState } from "react";
import { useAutosave } from "./useAutosave";
import { useUntilStored } from "./useSavedValue";

// A text that is saved when the user leaves it, however he does so: by the next field, another view or the end of the
// program. While he stays it is saved now and then.
const pace = { pause: 3_000, longest: 4_500 };

export function useSavedText(record: string, value: string, save: (text: string) => Promise<unknown>) {
    const { change, flush, state } = useAutosave(record, save, pace);
    const [isTyping, setIsTyping] = useState(false);
    const [typed, setTyped] = useUntilStored<string>(!isTyping && state === "saved");
    return {
        value: typed ? typed.value : value,
        onChange({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) {
            setIsTyping(true);
            setTyped({ value: target.value });
            change(target.value);
        },
        onBlur() {
            setIsTyping(false);
            // What fails is told, and tried again.
            void flush().catch(() => {});
        },
    };
}
