import type { PrivacyFinding } from "../../api/contracts";
import { useMethod } from "../../hooks/useMethod";

// What is looked through for personal data: a script, a deck, a text that is about to be sent…
export type Subject = { subject_type: string; subject_id: string };

export function useFindings({ subject_type, subject_id }: Subject) {
    return useMethod("privacy.findings", { subject_type, subject_id }, { changes: ["privacy_finding"] });
}

export function isPending({ resolution }: PrivacyFinding) {
    return resolution === "PENDING";
}

// These make the user be asked before the text leaves the computer.
export function isCriticalPending(finding: PrivacyFinding) {
    return finding.severity === "CRITICAL" && isPending(finding);
}
