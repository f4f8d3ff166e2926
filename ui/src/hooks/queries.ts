import { type Query, QueryClient } from "@tanstack/react-query";
import type { AppEvent, EntityKind } from "../api/contracts";

export const queries = new QueryClient({
    defaultOptions: {
        queries: {
            retry: false,
            refetchOnWindowFocus: false,
            staleTime: 5_000,
            // The backend is on this computer, so it answers without a network too.
            networkMode: "always",
        },
    },
});

// What an answer may depend on.
export type Change = EntityKind | "connection";

function changeOf({ type, payload }: AppEvent): Change | undefined {
    if (type === "ENTITY_CHANGED") return payload.entity;
    if (type === "REVIEW_INVALIDATED") return "piece";
    if (type === "RECORDING_STATE_CHANGED" || type === "CAPTURE_INCIDENT") return "session";
    if (type === "CONNECTIVITY_CHANGED") return "connection";
}

const changed = new Set<Change>();

function isOutdated({ meta }: Query) {
    const changes = meta?.changes as Change[] | undefined;
    return changes?.some((change) => changed.has(change)) ?? false;
}

function refresh() {
    const running = queries.getQueryCache().findAll({ fetchStatus: "fetching", predicate: isOutdated });
    // A first answer that was asked for before the change would pass for the newest: it is asked for once more.
    for (const { state, promise, queryKey } of running)
        if (state.data === undefined) {
            const askAgain = () => queries.invalidateQueries({ queryKey, exact: true });
            promise?.then(askAgain, askAgain);
        }
    void queries.invalidateQueries({ predicate: isOutdated });
    changed.clear();
}

// One action often changes many records, so what is shown is read anew once after a burst of events.
export function refreshAfter(event: AppEvent) {
    const change = changeOf(event);
    if (!change) return;
    if (changed.size === 0) setTimeout(refresh, 30);
    changed.add(change);
}
