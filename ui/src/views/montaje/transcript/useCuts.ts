import { useMemo, useRef } from "react";
import type { CutReason, CutSuggestion, SessionOverview, TimeRange } from "../../../api/contracts";
import { type Arguments, rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { queries } from "../../../hooks/queries";
import { useAction } from "../../../hooks/useAction";
import { useMethod } from "../../../hooks/useMethod";
import { useParts } from "../../../hooks/useParts";
import { count } from "../../../kit/format";
import { areSure, cutReasons } from "./cutNames";
import type { useSteps } from "./steps";

const none: CutSuggestion[] = [];
const idsOf = (cuts: CutSuggestion[]) => cuts.map(({ id }) => id);

// A cut that was forgotten and made again has another id. What was done to it before still finds it.
const remade = new Map<string, string>();

function idNow(id: string): string {
    const next = remade.get(id);
    return next ? idNow(next) : id;
}

const rangeKey = ({ start_ns, end_ns }: TimeRange) => `${start_ns}-${end_ns}`;

// The cuts of a recording, what is wrong with those that were taken, and all that can be done with them. Each change can
// be taken back.
export function useCuts(
    { session, end_ns: end }: SessionOverview,
    steps: ReturnType<typeof useSteps>,
    // Told what was cut out, and what that was.
    onTaken: (ranges: TimeRange[], what: string) => void,
) {
    const args = { session_id: session.id };
    const stored = useMethod("analysis.cuts", args, { changes: ["cut"] });
    const cuts = stored.data ?? none;
    useParts(cuts, idsOf);
    const taken = cuts.filter(({ accepted }) => accepted);

    // Cuts that make the rest say something else, or may do so.
    const safety = useMethod(
        "analysis.safety_check",
        taken.length > 0
            ? { ...args, range: { start_ns: 0, end_ns: end }, removed: taken.map(({ range }) => range) }
            : null,
        { changes: ["transcript"], isFleeting: true },
    );
    const found = taken.length > 0 ? safety.data?.editorial_safety.issues : undefined;
    const issueOf = useMemo(() => {
        const issues = new Map(
            found?.flatMap((issue) => (issue.range ? [[rangeKey(issue.range), issue] as const] : [])),
        );
        return ({ accepted, range }: CutSuggestion) => (accepted ? issues.get(rangeKey(range)) : undefined);
    }, [found]);

    // At once, since what was clicked must answer.
    function learn(change: (cuts: CutSuggestion[]) => CutSuggestion[]) {
        queries.setQueryData(["analysis.cuts", args], (known: CutSuggestion[] | undefined) =>
            change(known ?? []),
        );
    }

    // One after another, so that no quick click is lost. Says whether it was done; a failure has been told.
    const queue = useRef(Promise.resolve(true));
    function inTurn(work: () => Promise<unknown>) {
        queue.current = queue.current.then(work).then(
            () => true,
            (failure) => {
                notify.error(failure);
                void stored.refetch();
                return false;
            },
        );
        return queue.current;
    }

    function change(asked: Arguments<"analysis.cut_update">) {
        const what = { ...asked, id: idNow(asked.id) };
        learn((known) =>
            known.map((cut) =>
                cut.id === what.id
                    ? { ...cut, accepted: what.accepted ?? cut.accepted, range: what.range ?? cut.range }
                    : cut,
            ),
        );
        return inTurn(() => rpc("analysis.cut_update", what));
    }

    async function update(what: Arguments<"analysis.cut_update">) {
        const before = cuts.find(({ id }) => id === what.id);
        if (!before || !(await change(what))) return false;
        const { id, accepted, range } = before;
        steps.add({
            label: what.range ? "Mover el corte" : accepted ? "Devolver" : "Quitar",
            undo: () => change({ id, accepted, range }),
            redo: () => change(what),
        });
        return true;
    }

    function forget(first: string) {
        const id = idNow(first);
        learn((known) => known.filter((cut) => cut.id !== id));
        return inTurn(() => rpc("analysis.cut_delete", { id }));
    }

    // The id of the new cut, unless it failed.
    async function make(range: TimeRange, text: string) {
        let made: CutSuggestion | null = null;
        await inTurn(async () => {
            const cut = await rpc("analysis.cut_add", { ...args, range, text });
            made = cut;
            learn((known) =>
                [...known.filter(({ id }) => id !== cut.id), cut].sort(
                    (one, other) => one.range.start_ns - other.range.start_ns,
                ),
            );
        });
        return made as CutSuggestion | null;
    }

    async function makeAgain({ id, range, text, accepted }: CutSuggestion) {
        const cut = await make(range, text ?? "");
        if (!cut) return;
        remade.set(idNow(id), cut.id);
        if (!accepted) await change({ id, accepted });
    }

    async function remove(cut: CutSuggestion) {
        if (!(await forget(cut.id))) return false;
        steps.add({ label: "Devolver", undo: () => makeAgain(cut), redo: () => forget(cut.id) });
        return true;
    }

    async function add(range: TimeRange, text: string) {
        const cut = await make(range, text);
        if (!cut) return false;
        steps.add({ label: "Cortar", undo: () => forget(cut.id), redo: () => makeAgain(cut) });
        return true;
    }

    // One that the user made has no reason to stay once he gives it back.
    const toggle = (cut: CutSuggestion) =>
        cut.accepted && cut.reason === "MANUAL"
            ? remove(cut)
            : update({ id: cut.id, accepted: !cut.accepted });

    async function acceptAll(ids: string[], accepted: boolean) {
        const saved = await rpc("analysis.cuts_accept", { ...args, ids, accepted });
        const changed = new Map(saved.map((cut) => [cut.id, cut]));
        learn((known) => known.map((cut) => changed.get(cut.id) ?? cut));
    }

    const takeAll = useAction(async (reason: CutReason) => {
        const wanted = areSure(cuts, reason);
        const ids = wanted.map(({ id }) => id);
        await acceptAll(ids, true);
        const { one, several } = cutReasons[reason];
        steps.add({
            label: `Quitar ${several}`,
            undo: () => inTurn(() => acceptAll(ids, false)),
            redo: () => inTurn(() => acceptAll(ids, true)),
        });
        onTaken(
            wanted.map(({ range }) => range),
            count(ids.length, one, several),
        );
    });
    return {
        cuts,
        issueOf,
        update,
        toggle,
        remove,
        add,
        takeAll: takeAll.run,
        isTaking: takeAll.busy,
    };
}

export type Cuts = ReturnType<typeof useCuts>;
