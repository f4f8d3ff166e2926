import { useEffect, useRef, useState } from "react";
import type { PieceReview, ReviewFinding, ReviewSeverity } from "../../../api/contracts";
import { useOpenClaim } from "./useOpenClaim";

// Leads to the parts of a review, which say in data-entry what they are.
export function useWay() {
    const [claim, openClaim] = useOpenClaim();
    const [wish, setWish] = useState<{ entry: string } | null>(null);
    const area = useRef<HTMLDivElement>(null);

    // biome-ignore lint/correctness/useExhaustiveDependencies: a claim is there once it is open
    useEffect(() => {
        if (!wish) return;
        const entry = area.current?.querySelector<HTMLElement>(`[data-entry="${CSS.escape(wish.entry)}"]`);
        if (!entry) return;
        entry.scrollIntoView({ block: "start" });
        (entry.querySelector<HTMLElement>(".vm-opener") ?? entry).focus({ preventScroll: true });
        setWish(null);
    }, [wish, claim]);

    const toEntry = (entry: string) => setWish({ entry });
    function toClaim(id: string | undefined) {
        if (!id) return;
        openClaim(id);
        toEntry(id);
    }
    return {
        area,
        toEntry,
        toClaim,
        // The first one that nobody has resolved, of the piece or of its claims.
        toFinding(review: PieceReview, severity: ReviewSeverity) {
            const { piece_findings: findings, claims, text_blocking: text } = review;
            const isOpen = (finding: ReviewFinding) => finding.severity === severity && !finding.resolved;
            const found = findings.find(isOpen);
            if (found) toEntry(found.id);
            else if (severity === "BLOCKING" && text.length > 0) toEntry("blocking");
            else toClaim(claims.find((one) => one.findings.some(isOpen))?.id);
        },
    };
}
