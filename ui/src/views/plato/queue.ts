import type { SessionMarker } from "../../api/contracts";

// The scripts chosen for a session, in their order, and the one that is being read.
export type Queue = {
    ids: string[];
    active: string | null;
    // The active one has been recorded, and gives way to the next that somebody chooses.
    hasBeenRead?: boolean;
};

export const emptyQueue: Queue = { ids: [], active: null };

export function toggle({ ids, active, hasBeenRead }: Queue, id: string, isRunning: boolean): Queue {
    if (ids.includes(id))
        return {
            ids: ids.filter((other) => other !== id),
            active: active === id ? null : active,
            hasBeenRead,
        };
    const keepsActive = active && (isRunning || !hasBeenRead);
    return keepsActive ? { ids: [...ids, id], active, hasBeenRead } : { ids: [...ids, id], active: id };
}

// What somebody wants to record is read now, or next while another is being recorded.
export function choose({ ids, active, hasBeenRead }: Queue, id: string, isRunning: boolean): Queue {
    if (active && isRunning) {
        if (id === active) return { ids, active, hasBeenRead };
        const rest = ids.filter((other) => other !== id);
        return { ids: rest.toSpliced(rest.indexOf(active) + 1, 0, id), active, hasBeenRead };
    }
    return { ids: ids.includes(id) ? ids : [id, ...ids], active: id };
}

export function move({ ids, ...rest }: Queue, id: string, index: number): Queue {
    return { ...rest, ids: ids.filter((other) => other !== id).toSpliced(index, 0, id) };
}

// Nothing after the last one.
export function following({ ids, active }: Queue): string | undefined {
    return ids[active ? ids.indexOf(active) + 1 : 0];
}

// What a running recording tells of the scripts that were read, for a page that knows nothing of them any more.
export function queueOf(markers: SessionMarker[]): Queue {
    const changes = markers.filter(({ kind }) => kind === "SCRIPT_CHANGE" || kind === "IMPROVISATION");
    const ids = changes.flatMap(({ script_id: id }) => (id ? [id] : []));
    return { ids: [...new Set(ids)], active: changes.at(-1)?.script_id ?? null, hasBeenRead: ids.length > 0 };
}
