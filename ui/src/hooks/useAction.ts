import { useEffect, useRef, useState } from "react";
import { type RpcError, toRpcError } from "../api/rpc";
import { notify } from "./notify";

type Options = {
    // For places that show the error themselves.
    quiet?: boolean;
};

// Something that the user starts. While it runs it cannot be started again; a failure is told in a notice, which
// offers another try where that may help. What run() gives says whether it was done: only then may a dialog close over what
// it was done with.
export function useAction<Args extends unknown[]>(
    work: (...args: Args) => Promise<unknown>,
    { quiet = false }: Options = {},
) {
    const [busy, setBusy] = useState(false);
    const [error, setError] = useState<RpcError | null>(null);
    const running = useRef(false);
    const last = useRef<Args>(null);
    const trigger = useRef<Element>(null);
    const takeBack = useRef(() => {});

    // The button that started it was disabled meanwhile, which takes the focus away.
    useEffect(() => {
        if (busy || document.activeElement !== document.body) return;
        if (trigger.current instanceof HTMLElement) trigger.current.focus({ preventScroll: true });
    }, [busy]);

    async function run(...args: Args) {
        if (running.current) return false;
        running.current = true;
        last.current = args;
        trigger.current = document.activeElement;
        setBusy(true);
        setError(null);
        try {
            await work(...args);
            takeBack.current();
            return true;
        } catch (failure) {
            const known = toRpcError(failure);
            setError(known);
            if (quiet) return false;
            const takeBackLast = takeBack.current;
            takeBack.current = notify.error(known, {
                action: known.retryable ? { label: "Reintentar", run: retry } : undefined,
            });
            // Whoever tried again has no use for it, and it would do the same once more.
            takeBackLast();
            return false;
        } finally {
            running.current = false;
            setBusy(false);
        }
    }

    function retry() {
        if (last.current) void run(...last.current);
    }

    return { run, retry, busy, error };
}
