import type { IdeaPatch, IdeaView } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { isSame } from "../../hooks/merge";
import { notify } from "../../hooks/notify";
import { useForm } from "../../hooks/useForm";
import { IdeaDialog, type IdeaFields } from "./IdeaDialog";

const fieldsOf = ({ idea, sources }: IdeaView): IdeaFields => ({
    title: idea.title,
    summary: idea.summary,
    line: idea.line_id ?? "",
    audience: idea.audience ?? "",
    kind: idea.suggested_kind ?? "",
    sources: sources.map(({ id, title }) => ({ id, title })),
});

const patchOf = ({ title, summary, line, audience, kind, sources }: IdeaFields): IdeaPatch => ({
    title,
    summary,
    line_id: line,
    audience: audience || undefined,
    suggested_kind: kind || undefined,
    source_ids: sources.map(({ id }) => id),
});

// What stays as it was isn't sent: a search may have changed it meanwhile.
function changesOf(now: IdeaFields, before: IdeaFields): IdeaPatch {
    const old = patchOf(before);
    return Object.fromEntries(
        Object.entries(patchOf(now)).filter(([name, value]) => !isSame(value, old[name as keyof IdeaPatch])),
    );
}

type Props = { view: IdeaView; refetch: () => Promise<unknown>; onClose: () => void };

// Its origin stays.
export function Correction({ view, refetch, onClose }: Props) {
    const { id } = view.idea;
    const stored = fieldsOf(view);
    const form = useForm(`idea ${id}`, { data: stored, refetch }, (now: IdeaFields, before: IdeaFields) =>
        rpc("library.idea_update", { id, patch: changesOf(now, before) }),
    );
    return (
        <IdeaDialog
            title="Corregir la idea"
            confirmLabel="Guardar"
            fields={form.value ?? stored}
            onChange={form.set}
            onSave={async () => {
                await form.save();
                notify.ok("Idea corregida");
                onClose();
            }}
            onCancel={() => {
                form.discard();
                onClose();
            }}
            onClose={onClose}
        />
    );
}
