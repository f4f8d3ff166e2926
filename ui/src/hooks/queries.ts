import { type Query, QueryCache, QueryClient, replaceEqualDeep } from "@tanstack/react-query";
import type { AppEvent, EntityKind } from "../api/contracts";
import { RpcError } from "../api/rpc";

export const queries = new QueryClient({
    queryCache: new QueryCache({
        // The last answer outlives a failure, but not what it told of.
        onError(failure, query) {
            if (failure instanceof RpcError && failure.isGone) query.setState({ data: undefined });
        },
    }),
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

type Row = { id: string };
type Meta = { changes?: Change[]; readSome?: (ids: string[]) => Promise<Row[]> };

// With more of them, a list is read anew as a whole.
const MOST_ROWS = 200;
const REST = 250;

// What has changed, with the ids of the records.
const changed = new Map<Change, Set<string>>();
// Of the lists of which some rows are being read anew: those that changed meanwhile.
const waiting = new Map<Query, Set<string>>();

const changesOf = ({ meta }: Query) =>
    ((meta as Meta | undefined)?.changes ?? []).filter((change) => changed.has(change));

// New ones come first, and those that are gone go. When all are as they were, so is the list: thousands of rows are
// checked one after another, and most stay the same.
export function withRows<Item extends Row>(rows: Item[], ids: string[], read: Item[]) {
    const found = new Map(read.map((row) => [row.id, row]));
    const wanted = new Set(ids);
    const before = rows.filter(({ id }) => wanted.has(id));
    const isSame = (row: Item) => replaceEqualDeep(row, found.get(row.id)) === row;
    if (before.length === read.length && before.every(isSame)) return rows;
    const known = new Set(before.map(({ id }) => id));
    const kept = rows.filter(({ id }) => !wanted.has(id) || found.has(id));
    return [...read.filter(({ id }) => !known.has(id)), ...kept.map((row) => found.get(row.id) ?? row)];
}

// While a job changes one record after the other, the list has its rest in between.
async function readWaiting(query: Query, ids: Set<string>, readSome: NonNullable<Meta["readSome"]>) {
    while (ids.size > 0) {
        const wanted = [...ids];
        ids.clear();
        try {
            const read = await readSome(wanted);
            queries.setQueryData<Row[]>(query.queryKey, (rows) => rows && withRows(rows, wanted, read));
        } catch {
            void queries.invalidateQueries({ queryKey: query.queryKey, exact: true });
        }
        await new Promise((resume) => setTimeout(resume, REST));
    }
    waiting.delete(query);
}

// Says whether only what has changed is read anew.
function patch(query: Query) {
    const { readSome } = (query.meta ?? {}) as Meta;
    const ids = changesOf(query).flatMap((change) => [...(changed.get(change) ?? [])]);
    const { data, fetchStatus } = query.state;
    if (!readSome || !data || fetchStatus === "fetching" || !ids.length || ids.length > MOST_ROWS)
        return false;
    // Stands for all records at once.
    if (ids.includes("restore")) return false;
    const others = waiting.get(query);
    if (others) {
        for (const id of ids) others.add(id);
    } else {
        const wanted = new Set(ids);
        waiting.set(query, wanted);
        void readWaiting(query, wanted, readSome);
    }
    return true;
}

function refresh() {
    const outdated = queries.getQueryCache().findAll({ predicate: (query) => changesOf(query).length > 0 });
    const whole = new Set(outdated.filter((query) => !patch(query)));
    // A first answer that was asked for before the change would pass for the newest: it is asked for once more.
    for (const { state, promise, queryKey } of whole)
        if (state.fetchStatus === "fetching" && state.data === undefined) {
            const askAgain = () => queries.invalidateQueries({ queryKey, exact: true });
            promise?.then(askAgain, askAgain);
        }
    void queries.invalidateQueries({ predicate: (query) => whole.has(query) });
    changed.clear();
}

// One action often changes many records, so what is shown is read anew once after a burst of events.
export function refreshAfter(event: AppEvent) {
    const change = changeOf(event);
    if (!change) return;
    if (changed.size === 0) setTimeout(refresh, 30);
    const ids = changed.get(change) ?? new Set();
    changed.set(change, event.type === "ENTITY_CHANGED" ? ids.add(event.payload.id) : ids);
}
