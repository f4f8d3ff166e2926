import { useState } from "react";
import { useAutosave } from "./useAutosave";

// In which the record has said so too, wherever it is read.
const PATIENCE = 2_000;

// A value that is stored as soon as it is chosen, and shown until the stored one is there. What is chosen while another one
// is on its way comes next.
export function useSavedValue<Value>(record: string, value: Value, save: (value: Value) => Promise<unknown>) {
    const autosave = useAutosave(record, save);
    const [chosen, setChosen] = useState<{ value: Value } | null>(null);
    function onChange(next: Value) {
        const last = { value: next };
        setChosen(last);
        autosave.change(next);
        const forget = () => setChosen((now) => (now === last ? null : now));
        // What fails is told, and tried again.
        void autosave.flush().then(
            () => setTimeout(forget, PATIENCE),
            () => {},
        );
    }
    return { value: chosen ? chosen.value : value, onChange };
}
