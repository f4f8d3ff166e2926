import type { PrivacyFinding } from "../../api/contracts";
import { useMethod } from "../../hooks/useMethod";

// What is looked through for personal data: a script, a deck, a text that is about to be sent…
export type Subject = { subject_type: string; subject_id: string };

// Null while it isn't looked through yet. Titles, references and speakers name colleagues, about whom nobody is asked
// (src/evidence/review/piece_findings.cpp).
export function useFindings(subject: Subject | null) {
    const args = subject && { subject_type: subject.subject_type, subject_id: subject.subject_id };
    const found = useMethod("privacy.findings", args, { changes: ["privacy_finding"] });
    const namesColleagues = subject?.subject_type === "piece" || subject?.subject_type === "piece_speech";
    const asked = namesColleagues
        ? found.data?.filter(({ severity }) => severity === "CRITICAL")
        : found.data;
    return { ...found, data: asked };
}

export function isPending({ resolution }: PrivacyFinding) {
    return resolution === "PENDING";
}

// These make the user be asked before the text leaves the computer.
export function isCriticalPending(finding: PrivacyFinding) {
    return finding.severity === "CRITICAL" && isPending(finding);
}
