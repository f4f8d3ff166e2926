import { useQuery } from "@tanstack/react-query";
import { useMemo } from "react";
import type { Deck, DeckSearch, PrivacyFinding, UnsearchedPicture } from "../../../api/contracts";
import { type RpcError, rpc, toRpcError } from "../../../api/rpc";
import { isCriticalPending, isPending, useFindings } from "../../../features/privacy/findings";
import { useMethod } from "../../../hooks/useMethod";
import { useUnreadTexts } from "../../../kit/unread";
import { useEditor } from "../editing/editor";
import { type PrivacyResult, preflight } from "./preflight";

const subjectOf = ({ id }: Deck) => ({ subject_type: "deck", subject_id: id });

// The deck as it is stored once everything is saved, looked through for patient data.
function useStoredDeck() {
    const { deck, open, resources } = useEditor();
    const { id } = deck;
    return useQuery<{ stored: Deck; search: DeckSearch }, RpcError>({
        queryKey: ["deck to export", id],
        gcTime: 0,
        // Closed and opened anew at once, the dialog may find the last answer still there.
        staleTime: 0,
        queryFn: async () => {
            try {
                // A photo may have gone from its disk since the deck was opened, or have come back.
                await Promise.all([open.flush(), resources.refresh()]);
                const stored = await rpc("slides.deck_get", { id });
                return { stored, search: await rpc("slides.deck_search", { id }) };
            } catch (failure) {
                throw toRpcError(failure);
            }
        },
    });
}

function privacyOf(findings: PrivacyFinding[], unsearched: UnsearchedPicture[]): PrivacyResult {
    const critical = findings.filter(isCriticalPending).length;
    return {
        status: "ok",
        critical,
        others: findings.filter(isPending).length - critical,
        unsearched,
    };
}

// All that has to be known before a deck leaves. What the user decides about the findings counts at once.
export function useReview() {
    const { deck, fonts, resources } = useEditor();
    const { res, isLoading, error } = resources;
    const unread = useUnreadTexts();
    const saved = useStoredDeck();
    const { stored, search } = saved.data ?? {};
    const isScanned = search?.is_missing === false;
    const findings = useFindings(isScanned ? subjectOf(deck) : null);
    const clearance = useMethod("slides.export_clearance", stored ? { id: deck.id } : null, {
        changes: ["claim", "deck", "deck_link", "piece", "privacy_finding", "review_event", "source"],
    });
    // biome-ignore lint/correctness/useExhaustiveDependencies: the report tells of what could not be read too
    const data = useMemo(() => {
        if (isLoading || error || !stored || !clearance.data || (isScanned && !findings.data)) return;
        const privacy: PrivacyResult = findings.data
            ? privacyOf(findings.data, search?.unsearched ?? [])
            : { status: "unavailable" };
        const report = preflight(stored, res, fonts, privacy);
        return { deck: stored, clearance: clearance.data, privacy, report };
    }, [stored, search, isScanned, findings.data, clearance.data, res, fonts, isLoading, error, unread]);
    return {
        data,
        error: saved.error ?? error ?? clearance.error ?? findings.error,
        isLoading: saved.isFetching,
        // While the deck is still looked through, asking anew only joins that, and its pictures have been asked for by then.
        refetch: () =>
            Promise.all([saved.isFetching && resources.refresh(), saved.refetch(), clearance.refetch()]),
    };
}

export type Review = NonNullable<ReturnType<typeof useReview>["data"]>;
