import { useEffect, useRef, useState } from "react";
import { type RpcError, toRpcError } from "../api/rpc";
import { currentPlace, notify } from "./notify";

// When something was last typed, by the address of the page.
const typed = new Map<string, number>();
globalThis.window?.addEventListener("input", () => typed.set(currentPlace(), performance.now()), true);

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
    // As it is drawn now, with what stands in its fields.
    const drawn = useRef<{ work: typeof work; place: string }>(null);
    const trigger = useRef<Element>(null);
    const takeBack = useRef(() => {});

    useEffect(() => {
        drawn.current = { work, place: currentPlace() };
    });
    useEffect(
        () => () => {
            drawn.current = null;
        },
        [],
    );

    // The button that started it was disabled meanwhile, which takes the focus away.
    useEffect(() => {
        if (busy || document.activeElement !== document.body) return;
        if (trigger.current instanceof HTMLElement) trigger.current.focus({ preventScroll: true });
    }, [busy]);

    async function start(wanted: typeof work, args: Args) {
        if (running.current) return false;
        const place = currentPlace();
        const begun = performance.now();
        running.current = true;
        last.current = args;
        trigger.current = document.activeElement;
        setBusy(true);
        setError(null);
        try {
            await wanted(...args);
            takeBack.current();
            return true;
        } catch (failure) {
            const known = toRpcError(failure);
            setError(known);
            if (quiet) return false;
            // Does the same once more, wherever the user is by then; but what he has typed there since counts, and
            // never an old text.
            const tryAgain = () => {
                if ((typed.get(place) ?? 0) < begun) void start(wanted, args);
                else if (drawn.current?.place === place) void start(drawn.current.work, args);
                else
                    notify.info(
                        "Has cambiado el texto desde entonces",
                        "Para no enviar el de antes, pulsa otra vez el botón en su sitio.",
                    );
            };
            const takeBackLast = takeBack.current;
            takeBack.current = notify.error(known, { again: tryAgain, place });
            // Whoever tried again has no use for it, and it would do the same once more.
            takeBackLast();
            return false;
        } finally {
            running.current = false;
            setBusy(false);
        }
    }

    const run = (...args: Args) => start(work, args);

    function retry() {
        if (last.current) void run(...last.current);
    }

    return { run, retry, busy, error };
}
