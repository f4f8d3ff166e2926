import { useState } from "react";
import { useNavigate } from "react-router";
import type { Audience, Script } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { FormDialog, firstFocus } from "../../../kit/Dialog";
import { Input, Select, TextArea } from "../../../kit/Field";
import { inForce } from "../../../kit/inForce";
import { Notice } from "../../../kit/Notice";
import { addresses } from "../../../labels/addresses";
import { audiences } from "../../../labels/audiences";
import { optionsOf } from "../../../labels/codes";

const empty = {
    title: "",
    template: "video_corto",
    audience: "GENERAL_PUBLIC" as Audience,
    line: "",
    notes: "",
};

// To the statement that the script is to defend, or to what it begins with.
async function link(script: Script, source: string) {
    const blocks = script.scenes.flatMap((scene) => scene.blocks);
    const { id } = blocks.find(({ kind }) => kind === "THESIS") ?? blocks[0] ?? {};
    const scenes = script.scenes.map((scene) => ({
        ...scene,
        blocks: scene.blocks.map((block) => (block.id === id ? { ...block, source_ids: [source] } : block)),
    }));
    await rpc("editorial.script_save", { script: { ...script, scenes } });
}

type Props = {
    // What it is to rest on, when it begins with a source.
    source: string | null;
    onCreated: (id: string) => void;
    onClose: () => void;
};

export function NewScript({ source, onCreated, onClose }: Props) {
    const navigate = useNavigate();
    const templates = useMethod("editorial.templates", {}, { changes: [] });
    const lines = useMethod("store.lines", {}, { changes: ["line"] });
    const [draft, setDraft] = useKept("guion nuevo", empty);
    const [hasNoTitle, setHasNoTitle] = useState(false);
    const set = (fields: Partial<typeof empty>) => setDraft((last) => ({ ...last, ...fields }));

    const template = templates.data?.find(({ id }) => id === draft.template);
    const publication = template?.publication_kind;
    const usable = lines.data
        ?.filter(({ archived }) => !archived)
        .map(({ id, name }) => ({ value: id, label: name }));
    const line = inForce(draft.line, usable);

    const create = useAction(
        async () => {
            const script = await rpc("editorial.script_create", {
                title: draft.title,
                template_id: draft.template,
                audience: draft.audience,
                line_id: line || undefined,
                seed_text: draft.notes.trim() || undefined,
            });
            if (source)
                await link(script, source).catch((failure) =>
                    notify.error(failure, { title: "El guion está creado, pero sin su fuente" }),
                );
            set({ title: "", notes: "" });
            onCreated(script.id);
        },
        { quiet: true },
    );

    function submit() {
        if (publication) {
            onClose();
            navigate(addresses.newPublication(publication));
            return;
        }
        setHasNoTitle(!draft.title.trim());
        if (draft.title.trim()) void create.run();
    }

    const failure = create.error && [create.error.message, create.error.recovery].filter(Boolean).join(" ");
    return (
        <FormDialog
            open
            title="Nuevo guion"
            confirmLabel={publication ? "Escribirlo en Publicaciones" : "Crear guion"}
            busy={create.busy}
            onSubmit={submit}
            onClose={onClose}
        >
            {!publication && (
                <Input
                    label="Título"
                    maxLength={200}
                    {...firstFocus}
                    error={hasNoTitle ? "Pon un título para encontrar el guion después." : failure}
                    value={draft.title}
                    onChange={({ target }) => set({ title: target.value })}
                />
            )}
            <Select
                label="Plantilla"
                placeholder={templates.data ? undefined : "Cargando…"}
                hint={template?.description}
                options={(templates.data ?? []).map(({ id, label, publication_kind: kind }) => ({
                    value: id,
                    label: kind ? `${label} (en Publicaciones)` : label,
                }))}
                value={templates.data ? draft.template : ""}
                onChange={({ target }) => set({ template: target.value })}
            />
            {publication ? (
                <Notice
                    title="Esta pieza se escribe en Publicaciones"
                    body="Escritorio es para guiones que se graban o se presentan: vídeo corto, vídeo largo, tutorial y charla. Los posts, hilos, newsletters, carruseles y resúmenes tienen su editor en Publicaciones, con los límites de cada plataforma y su propia revisión. Tus guiones de texto anteriores siguen aquí."
                />
            ) : (
                <>
                    <Select
                        label="Audiencia"
                        options={optionsOf(audiences)}
                        value={draft.audience}
                        onChange={({ target }) => set({ audience: target.value as Audience })}
                    />
                    {usable && usable.length > 0 && (
                        <Select
                            label="Línea editorial (opcional)"
                            options={[{ value: "", label: "Sin línea" }, ...usable]}
                            value={line}
                            onChange={({ target }) => set({ line: target.value })}
                        />
                    )}
                    <TextArea
                        label="Idea o notas de partida (opcional)"
                        hint="Se guardan como nota para improvisar: no cuentan como texto verificado ni se leen en el teleprompter."
                        rows={3}
                        value={draft.notes}
                        onChange={({ target }) => set({ notes: target.value })}
                    />
                </>
            )}
        </FormDialog>
    );
}
