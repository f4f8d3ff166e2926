import { useEffect, useRef, useState } from "react";
import type { EditDecisionList, SafetyIssue } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { isSame } from "../../../hooks/merge";
import { useNotice } from "../../../hooks/useNotice";
import { takenFrom } from "../list/speech";
import type { OpenList } from "./openList";

type Taken = ReturnType<typeof takenFrom>;

// What is wrong with what a piece takes, and the step that has made it so.
type Warning = { issue: SafetyIssue; taken: Taken; step: number | null };

// The gravest first.
async function issuesOf(edl: EditDecisionList, taken: Taken): Promise<SafetyIssue[]> {
    if (!taken) return [];
    const verdict = await rpc("analysis.safety_check", { session_id: edl.session_id, ...taken });
    return verdict.editorial_safety.issues.sort((one, other) => +other.blocking - +one.blocking);
}

// Warns when a step leaves out something of the recording that changes the meaning of the rest, or may do so.
export function useMeaning(open: OpenList) {
    const latest = useRef(open);
    const [warning, setWarning] = useState<Warning | null>(null);
    // As it was when it was last judged. Steps that follow each other faster than the answers are judged as one.
    const judged = useRef<{ taken: Taken } | null>(null);
    const { list, lastStep, undo } = open;
    useEffect(() => {
        const before = latest.current.list;
        latest.current = open;
        if (before.tracks === list.tracks) return;
        const [was, is] = [takenFrom(before), takenFrom(list)];
        if (isSame(was, is)) return;
        judged.current ??= { taken: was };
        Promise.all([issuesOf(list, judged.current.taken), issuesOf(list, is)])
            .then(([known, found]) => {
                const now = latest.current;
                if (!isSame(takenFrom(now.list), is)) return;
                judged.current = { taken: is };
                const isIn = (issues: SafetyIssue[], { message }: SafetyIssue) =>
                    issues.some((other) => other.message === message);
                // Whoever goes back to an earlier state knows what was wrong with it.
                const issue = now.redo ? undefined : found.find((one) => !isIn(known, one));
                setWarning((last) =>
                    issue
                        ? { issue, taken: is, step: lastStep }
                        : last && isIn(found, last.issue)
                          ? { ...last, taken: is }
                          : null,
                );
            })
            // Without an answer there is nothing to warn of; the exports ask once more.
            .catch(() => {});
    }, [open, list, lastStep]);

    const isJudged = warning !== null && isSame(warning.taken, takenFrom(list));
    useNotice(
        `sentido ${list.id}`,
        isJudged
            ? {
                  tone: "warn",
                  title: warning.issue.blocking ? "Lo que queda puede decir otra cosa" : "Lee lo que queda",
                  body: warning.issue.message,
                  action:
                      warning.step === lastStep && undo
                          ? { label: "Deshacer", run: () => undo() }
                          : undefined,
              }
            : warning && undefined,
    );
}
