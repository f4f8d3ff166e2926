import type { EditDecisionList, SafetyIssue } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { takenFrom } from "../../../features/timeline/speech";

async function blockingIssues(edl: EditDecisionList): Promise<SafetyIssue[]> {
    const taken = takenFrom(edl);
    if (!taken) return [];
    const verdict = await rpc("analysis.safety_check", { session_id: edl.session_id, ...taken });
    return verdict.editorial_safety.issues.filter((issue) => issue.blocking);
}

// What a change has done to the meaning of what is said.
export async function newIssues(before: EditDecisionList, after: EditDecisionList): Promise<SafetyIssue[]> {
    const [known, found] = await Promise.all([blockingIssues(before), blockingIssues(after)]);
    return found.filter(({ message }) => !known.some((issue) => issue.message === message));
}
