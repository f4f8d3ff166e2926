import { useMemo } from "react";
import type { RecordingSession, Script } from "../../api/contracts";
import { useKept } from "../../hooks/useKept";
import { useMethod } from "../../hooks/useMethod";
import { useScriptSummaries } from "../../hooks/useScriptSummaries";
import { choose, emptyQueue, following, move, type Queue, queueOf, toggle } from "./queue";
import { readableText } from "./readableText";

// The scripts of the shelf, those chosen for this session and the one on the teleprompter. Whoever has to know is told
// which script is read from now on, or that the speaker improvises.
export function useScripts(
    session: RecordingSession | null,
    isRunning: boolean,
    onChange: (active: { id: string; title: string } | null) => void,
) {
    const summaries = useScriptSummaries();
    const [chosen, setChosen] = useKept<Queue | null>("cola", null);
    const kept = chosen ?? (session ? queueOf(session.markers) : emptyQueue);
    const find = (id: string) => summaries.data?.find((script) => script.id === id);

    const script = useMethod("store.script", kept.active ? { id: kept.active } : null, {
        changes: ["script"],
    });
    // One that was deleted meanwhile is no longer read. The active one may be newer than the list.
    const isThere = (id: string) =>
        !summaries.data || Boolean(find(id)) || (id === kept.active && !script.error?.isGone);
    const active = kept.active && isThere(kept.active) ? kept.active : null;
    const queue: Queue = { ...kept, ids: kept.ids.filter(isThere), active };
    const shown: Script | null = (active && script.data) || null;
    const text = useMemo(() => shown && readableText(shown), [shown]);

    function change(next: Queue) {
        setChosen(isRunning ? { ...next, hasBeenRead: true } : next);
        if (next.active === queue.active) return;
        onChange(next.active ? { id: next.active, title: find(next.active)?.title ?? "" } : null);
    }

    const next = following(queue);
    return {
        summaries,
        find,
        queue,
        script: shown,
        text,
        // Nobody knows yet what it is called and where it belongs.
        isLoading: Boolean(active) && script.isPending,
        toggle: (id: string) => change(toggle(queue, id, isRunning)),
        choose: (id: string) => change(choose(queue, id, isRunning)),
        noteRead: () => setChosen({ ...queue, hasBeenRead: true }),
        move: (id: string, index: number) => change(move(queue, id, index)),
        // A second time, the speaker improvises.
        activate: (id: string) => change({ ids: queue.ids, active: id === active ? null : id }),
        goOn: next ? () => change({ ids: queue.ids, active: next }) : null,
    };
}

export type Scripts = ReturnType<typeof useScripts>;
