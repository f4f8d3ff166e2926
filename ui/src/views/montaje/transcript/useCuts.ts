import { useMemo } from "react";
import type { CutReason, CutSuggestion, SessionOverview, TimeRange } from "../../../api/contracts";
import { type Arguments, rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { queries } from "../../../hooks/queries";
import { useAction } from "../../../hooks/useAction";
import { useMethod } from "../../../hooks/useMethod";
import { count } from "../../../kit/format";
import { cutReasons } from "./cutNames";

const none: CutSuggestion[] = [];

const rangeKey = ({ start_ns, end_ns }: TimeRange) => `${start_ns}-${end_ns}`;

// The cuts of a recording, what is wrong with those that were taken, and all that can be done with them.
export function useCuts({ session, end_ns: end }: SessionOverview) {
    const args = { session_id: session.id };
    const stored = useMethod("analysis.cuts", args, { changes: ["cut"] });
    const cuts = stored.data ?? none;
    const taken = cuts.filter(({ accepted }) => accepted);

    // Cuts without which a sentence says something else.
    const safety = useMethod(
        "analysis.safety_check",
        taken.length > 0
            ? { ...args, range: { start_ns: 0, end_ns: end }, removed: taken.map(({ range }) => range) }
            : null,
        { changes: ["transcript"], isFleeting: true },
    );
    const found = taken.length > 0 ? safety.data?.editorial_safety.issues : undefined;
    const issueOf = useMemo(() => {
        const messages = new Map(
            found
                ?.filter(({ blocking, range }) => blocking && range)
                .map(({ range, message }) => [rangeKey(range as TimeRange), message]),
        );
        return ({ accepted, range }: CutSuggestion) => (accepted ? messages.get(rangeKey(range)) : undefined);
    }, [found]);

    // At once, since what was clicked must answer.
    function learn(change: (cuts: CutSuggestion[]) => CutSuggestion[]) {
        queries.setQueryData(["analysis.cuts", args], (known: CutSuggestion[] | undefined) =>
            change(known ?? []),
        );
    }

    const update = useAction(async (what: Arguments<"analysis.cut_update">) => {
        const saved = await rpc("analysis.cut_update", what);
        learn((known) => known.map((cut) => (cut.id === saved.id ? saved : cut)));
    });
    const remove = useAction(async (id: string) => {
        await rpc("analysis.cut_delete", { id });
        learn((known) => known.filter((cut) => cut.id !== id));
    });
    const add = useAction(async (range: TimeRange, text: string) => {
        const cut = await rpc("analysis.cut_add", { ...args, range, text });
        learn((known) => [...known, cut].sort((one, other) => one.range.start_ns - other.range.start_ns));
    });
    async function acceptAll(ids: string[], accepted: boolean) {
        const saved = await rpc("analysis.cuts_accept", { ...args, ids, accepted });
        const changed = new Map(saved.map((cut) => [cut.id, cut]));
        learn((known) => known.map((cut) => changed.get(cut.id) ?? cut));
    }

    const giveBack = useAction((ids: string[]) => acceptAll(ids, false));
    const takeAll = useAction(async (reason: CutReason) => {
        const ids = cuts.filter((cut) => cut.reason === reason && !cut.accepted).map(({ id }) => id);
        await acceptAll(ids, true);
        const { one, several } = cutReasons[reason];
        notify.ok("Quitado", count(ids.length, one, several), {
            label: "Deshacer",
            run: () => void giveBack.run(ids),
        });
    });
    return {
        cuts,
        issueOf,
        update: update.run,
        remove: remove.run,
        add: add.run,
        takeAll: takeAll.run,
        isTaking: takeAll.busy,
    };
}

export type Cuts = ReturnType<typeof useCuts>;
