import type { SessionMarker } from "../../api/contracts";

// The scripts chosen for a session, in their order, and the one that is being read.
export type Queue = { ids: string[]; active: string | null };

export const emptyQueue: Queue = { ids: [], active: null };

export function toggle({ ids, active }: Queue, id: string): Queue {
    if (!ids.includes(id)) return { ids: [...ids, id], active: active ?? id };
    return { ids: ids.filter((other) => other !== id), active: active === id ? null : active };
}

export function putFirst({ ids, active }: Queue, id: string): Queue {
    return { ids: ids.includes(id) ? ids : [id, ...ids], active: active ?? id };
}

export function move({ ids, active }: Queue, id: string, index: number): Queue {
    const rest = ids.filter((other) => other !== id);
    return { ids: rest.toSpliced(index, 0, id), active };
}

// Nothing after the last one.
export function following({ ids, active }: Queue): string | undefined {
    return ids[active ? ids.indexOf(active) + 1 : 0];
}

// What a running recording tells of the scripts that were read, for a page that knows nothing of them any more.
export function queueOf(markers: SessionMarker[]): Queue {
    const changes = markers.filter(({ kind }) => kind === "SCRIPT_CHANGE" || kind === "IMPROVISATION");
    const ids = changes.flatMap(({ script_id: id }) => (id ? [id] : []));
    return { ids: [...new Set(ids)], active: changes.at(-1)?.script_id ?? null };
}
