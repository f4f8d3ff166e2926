import { useMemo } from "react";
import type { PrivacyFinding } from "../../api/contracts";
import { isCriticalPending, useFindings } from "../../features/privacy/findings";
import { useMethod } from "../../hooks/useMethod";
import { useDesk } from "./desk";
import { placeIn, spokenText } from "./places";

// The personal data in the open script. It is looked for anew whenever the script is saved.
export function useFoundData() {
    const { script, sheet } = useDesk();
    const spoken = useMemo(() => spokenText(script), [script]);
    const { text } = spoken;
    const subject = { subject_type: "script", subject_id: script.id };
    const scan = useMethod("privacy.scan_text", text ? { ...subject, text, persist: true } : null, {
        changes: [],
        isFleeting: true,
    });
    const findings = useFindings(subject);
    return {
        hasText: Boolean(text),
        subject,
        scan,
        critical: findings.data?.filter(isCriticalPending) ?? [],
        // Leads to the words in the sheet.
        wayTo({ location }: PrivacyFinding) {
            const place = location.type === "TEXT" && placeIn(spoken, location.char_start, location.char_end);
            return place ? () => sheet.current?.select(place) : null;
        },
    };
}

// The sources that were typed by hand and may name a patient. Nothing while nobody knows.
export function useFoundReferences() {
    const { script } = useDesk();
    const ids = [
        ...new Set(script.scenes.flatMap(({ blocks }) => blocks.flatMap((block) => block.source_ids))),
    ];
    const { data } = useMethod(
        "evidence.references_export",
        ids.length > 0 ? { source_ids: ids, format: "VANCOUVER" } : null,
        { changes: ["source", "privacy_finding"], isFleeting: true },
    );
    return ids.length > 0 ? data?.undecided : [];
}
