import { useEffect, useRef } from "react";
import type { EditDecisionList, SafetyIssue } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { isSame } from "../../../hooks/merge";
import { dismissNotice, notify } from "../../../hooks/notify";
import { takenFrom } from "../list/speech";
import type { OpenList } from "./openList";

type Taken = ReturnType<typeof takenFrom>;

// The gravest first.
async function issuesOf(edl: EditDecisionList, taken: Taken): Promise<SafetyIssue[]> {
    if (!taken) return [];
    const verdict = await rpc("analysis.safety_check", { session_id: edl.session_id, ...taken });
    return verdict.editorial_safety.issues.sort((one, other) => +other.blocking - +one.blocking);
}

// Warns when a step leaves out something of the recording that changes the meaning of the rest, or may do so.
export function useMeaning(open: OpenList) {
    const latest = useRef(open);
    const warning = useRef({ id: 0, message: "" });
    // As it was when it was last judged. Steps that follow each other faster than the answers are judged as one.
    const judged = useRef<{ taken: Taken } | null>(null);
    const { list } = open;
    // It speaks of this piece.
    useEffect(() => () => dismissNotice(warning.current.id), []);
    useEffect(() => {
        const before = latest.current.list;
        latest.current = open;
        if (before.tracks === list.tracks) return;
        const [was, is] = [takenFrom(before), takenFrom(list)];
        if (isSame(was, is)) return;
        // Whoever goes back to an earlier state knows it, and has done what the warning offers.
        if (open.redo) {
            judged.current = { taken: is };
            return dismissNotice(warning.current.id);
        }
        judged.current ??= { taken: was };

        const undo = () => {
            if (latest.current.list.tracks === list.tracks) latest.current.undo?.();
            else notify.info("Has seguido editando", "Deshaz paso a paso hasta recuperar el tramo.");
        };
        Promise.all([issuesOf(list, judged.current.taken), issuesOf(list, is)])
            .then(([known, found]) => {
                if (!isSame(takenFrom(latest.current.list), is)) return;
                judged.current = { taken: is };
                const issue = found.find(({ message }) => !known.some((other) => other.message === message));
                const { id, message } = warning.current;
                if (!found.some((other) => other.message === message)) dismissNotice(id);
                if (issue && !latest.current.redo)
                    warning.current = {
                        id: notify.warn(
                            issue.blocking ? "Lo que queda puede decir otra cosa" : "Lee lo que queda",
                            issue.message,
                            { label: "Deshacer", run: undo },
                        ),
                        message: issue.message,
                    };
            })
            // Without an answer there is nothing to warn of; the exports ask once more.
            .catch(() => {});
    }, [open, list]);
}
