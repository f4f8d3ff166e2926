import { useEffect } from "react";
import { notify, type StateNotice } from "./notify";

// A notice of what is true now, or of a step that can be taken now. The view says on each render what holds:
//
//     useNotice(`subtítulos ${list.id}`, isLast ? { tone: "ok", title: "Subtítulos generados", action } : null);
//
// It stands until null is said or the view is left, and its button does what was said last. With undefined, for what isn't
// known yet, what the user has sent away stays so.
export function useNotice(name: string, notice: StateNotice | null | undefined) {
    useEffect(() => notify.state(name, notice));
    useEffect(() => () => notify.state(name, undefined), [name]);
}
