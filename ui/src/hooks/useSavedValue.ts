import { useEffect, useState } from "react";
import { useAutosave } from "./useAutosave";

// In which the record has said so too, wherever it is read.
const PATIENCE = 2_000;

// What the user has chosen or typed: it is shown in place of the stored value until that has followed.
export function useUntilStored<Value>(isStored: boolean) {
    const [own, setOwn] = useState<{ value: Value } | null>(null);
    useEffect(() => {
        if (!own || !isStored) return;
        const timer = setTimeout(() => setOwn(null), PATIENCE);
        return () => clearTimeout(timer);
    }, [own, isStored]);
    return [own, setOwn] as const;
}

// A value that is stored as soon as it is chosen, and shown until the stored one is there. What is chosen while another
// one is on its way comes next.
export function useSavedValue<Value>(record: string, value: Value, save: (value: Value) => Promise<unknown>) {
    const { change, flush, state } = useAutosave(record, save);
    const [chosen, setChosen] = useUntilStored<Value>(state === "saved");
    function onChange(next: Value) {
        setChosen({ value: next });
        change(next);
        // What fails is told, and tried again.
        void flush().catch(() => {});
    }
    return { value: chosen ? chosen.value : value, onChange };
}
