import { onAppEvent } from "../api/events";
import { notify, type StateNotice, useNotices } from "./notify";
import type { Change } from "./queries";

// A notice that outlives the view in which something was done, such as one that offers to take it back. Whether it is
// still true is asked again whenever one of these records changes.
export function tellWhile(
    name: string,
    notice: StateNotice,
    { changes, isTrue }: { changes: Change[]; isTrue: () => Promise<boolean> },
) {
    notify.state(name, null);
    notify.state(name, notice);
    const end = onAppEvent(async ({ type, payload }) => {
        if (type !== "ENTITY_CHANGED" || !changes.includes(payload.entity)) return;
        const isShown = useNotices.getState().items.some(({ state }) => state === name);
        if (isShown && (await isTrue().catch(() => false))) return;
        end();
        notify.state(name, null);
    });
}
