import { type Query, QueryClient } from "@tanstack/react-query";
import type { AppEvent } from "../api/contracts";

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

// What an event says has changed: a kind of stored record, or the connection.
function changeOf({ type, payload }: AppEvent) {
    if (type === "ENTITY_CHANGED") return payload.entity;
    if (type === "REVIEW_INVALIDATED") return "piece";
    if (type === "CONNECTIVITY_CHANGED") return "connection";
}

const changed = new Set<string>();

function isOutdated({ meta }: Query) {
    const changes = meta?.changes as string[] | undefined;
    return changes ? changes.some((change) => changed.has(change)) : true;
}

function refresh() {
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
