import { useEffect, useRef, useState } from "react";
import { type RpcError, toRpcError } from "../api/rpc";
import type { SaveState } from "../kit/SaveMark";
import { Autosaver } from "./autosaver";

// Saves what the user types after a pause, and at the latest when the view closes. Call change from the field's
// onChange, so that only the user's own changes are saved.
export function useAutosave<Value>(save: (value: Value) => Promise<unknown>, pause = 700) {
    const [state, setState] = useState<SaveState>("saved");
    const [error, setError] = useState<RpcError | null>(null);
    const current = useRef(save);
    useEffect(() => {
        current.current = save;
    });
    const [saver] = useState(
        () =>
            new Autosaver<Value>(
                (value) => current.current(value),
                pause,
                (reached, failure) => {
                    setState(reached);
                    setError(failure === undefined ? null : toRpcError(failure));
                },
            ),
    );
    useEffect(() => {
        const flush = () => void saver.flush();
        window.addEventListener("pagehide", flush);
        return () => {
            window.removeEventListener("pagehide", flush);
            flush();
        };
    }, [saver]);
    // What could not be saved until now would probably be lost.
    useEffect(() => {
        if (state !== "failed") return;
        const ask = (event: Event) => event.preventDefault();
        window.addEventListener("beforeunload", ask);
        return () => window.removeEventListener("beforeunload", ask);
    }, [state]);
    return {
        change: (value: Value) => saver.change(value),
        flush: () => saver.flush(),
        state,
        error,
    };
}
