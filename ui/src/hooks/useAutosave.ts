import { useEffect, useSyncExternalStore } from "react";
import { type Pace, saverOf } from "./saver";

// Saves what the user types after a pause, and at once when the view closes or shows another record. The record's name,
// such as "setting ui.nota", says what is saved: two texts of one name replace each other, others never meet. Call
// change from the field's onChange, so that only the user's own changes are saved. What can't be saved is told in a
// notice.
export function useAutosave<Value>(record: string, save: (value: Value) => Promise<unknown>, pace?: Pace) {
    const saver = saverOf(record);
    const { state, error } = useSyncExternalStore(
        (listener) => saver.subscribe(listener, () => false),
        () => saver.progress,
    );
    useEffect(() => () => void saver.flush().catch(() => {}), [saver]);
    return {
        change: (value: Value) => saver.change(() => save(value), pace),
        flush: () => saver.flush(),
        state,
        error,
    };
}
