import { isInWebview, localUrl } from "./connection";
import type { AppEvent } from "./contracts";

type Listener = (event: AppEvent) => void;

const listeners = new Set<Listener>();

function deliver(event: AppEvent) {
    for (const listener of listeners) listener(event);
}

export function onAppEvent(listener: Listener) {
    listeners.add(listener);
    return () => {
        listeners.delete(listener);
    };
}

// Calls back whenever events begin to flow: at the start, and again after every loss of the connection, when
// whatever happened meanwhile has to be read anew.
export function startEventHub(onListening: () => void) {
    if (isInWebview) {
        window.addEventListener("vellamor://event", (event) =>
            deliver((event as CustomEvent<AppEvent>).detail),
        );
        onListening();
        return;
    }
    const stream = new EventSource(localUrl("events"));
    stream.onopen = onListening;
    stream.onmessage = ({ data }) => deliver(JSON.parse(data));
}
