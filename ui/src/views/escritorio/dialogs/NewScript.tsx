import { useState } from "react";
import type { Audience, PieceKind, Script } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { ProjectField, useProjectChoice } from "../../../features/projects/ProjectField";
import { languageOf, shortReference } from "../../../features/sources/references";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useDraft } from "../../../hooks/useDraft";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { useOnward } from "../../../hooks/useOnward";
import { FormDialog, firstFocus } from "../../../kit/Dialog";
import { Input, Select, TextArea } from "../../../kit/Field";
import { inForce } from "../../../kit/inForce";
import { Notice } from "../../../kit/Notice";
import { addresses } from "../../../labels/addresses";
import { audiences } from "../../../labels/audiences";
import { optionsOf } from "../../../labels/codes";
import { beginAt, firstBlock } from "../useOpenScript";

const LONGEST_TITLE = 200;

const usual = { template: "video_corto", audience: "GENERAL_PUBLIC" as Audience, line: "" };

// To the statement that the script is to defend, or to what it begins with. There its author goes on.
async function link(script: Script, source: string) {
    const blocks = script.scenes.flatMap((scene) => scene.blocks);
    const { id } = blocks.find(({ kind }) => kind === "THESIS") ?? firstBlock(script) ?? {};
    const scenes = script.scenes.map((scene) => ({
        ...scene,
        blocks: scene.blocks.map((block) => (block.id === id ? { ...block, source_ids: [source] } : block)),
    }));
    await rpc("editorial.script_save", { script: { ...script, scenes } });
    if (id) beginAt(script.id, id);
}

type Props = {
    // What it is to rest on, when it begins with a source.
    source: string | null;
    onCreated: (id: string) => void;
    onClose: () => void;
};

export function NewScript({ source, onCreated, onClose }: Props) {
    const goOn = useOnward();
    const templates = useMethod("editorial.templates", {}, { changes: [] });
    const lines = useMethod("store.lines", {}, { changes: ["line"] });
    const article = useMethod("store.source", source ? { id: source } : null, { changes: ["source"] }).data;
    const [choices, setChoices] = useKept("guion nuevo", usual);
    const [typed, setTyped] = useDraft<{ title?: string; notes?: string }>(
        `guion nuevo ${source}`,
        {},
        ({ title, notes: text }) => text || title,
    );
    const [hasNoTitle, setHasNoTitle] = useState(false);
    const project = useProjectChoice("guion");
    const choose = (fields: Partial<typeof usual>) => setChoices((last) => ({ ...last, ...fields }));

    const { title = article?.title.slice(0, LONGEST_TITLE) ?? "", notes = "" } = typed;
    const template = templates.data?.find(({ id }) => id === choices.template);
    const publication = template?.publication_kind;
    const usable = lines.data
        ?.filter(({ archived }) => !archived)
        .map(({ id, name }) => ({ value: id, label: name }));
    const line = inForce(choices.line, usable);

    async function createPublication(kind: PieceKind) {
        const { piece } = await rpc("editorial.publication_create", {
            kind,
            title: title.trim() || undefined,
            audience: choices.audience,
            line_id: line || undefined,
            project_id: project.id,
            brief: notes.trim(),
            ...(source && { origin_kind: "SOURCE", origin_id: source }),
        });
        setTyped({});
        // Whoever asks for a script the next time means one.
        choose({ template: usual.template });
        onClose();
        goOn(addresses.publication(piece.id));
    }

    async function createScript() {
        const script = await rpc("editorial.script_create", {
            title,
            template_id: choices.template,
            audience: choices.audience,
            line_id: line || undefined,
            project_id: project.id,
            seed_text: notes.trim() || undefined,
        });
        if (source)
            await link(script, source).catch((failure) =>
                notify.error(failure, { title: "El guion está creado, pero sin su fuente" }),
            );
        setTyped({});
        onCreated(script.id);
    }

    const create = useAction(() => (publication ? createPublication(publication) : createScript()), {
        quiet: true,
    });

    function submit() {
        const isMissing = !publication && !title.trim();
        setHasNoTitle(isMissing);
        if (!isMissing) void create.run();
    }

    const failure = create.error && [create.error.message, create.error.recovery].filter(Boolean).join(" ");
    return (
        <FormDialog
            open
            title="Nuevo guion"
            confirmLabel={publication ? "Escribirlo en Publicaciones" : "Crear guion"}
            busy={create.busy}
            onSubmit={submit}
            onCancel={() => {
                setTyped({});
                onClose();
            }}
            onClose={onClose}
        >
            {article && (
                <p>
                    A partir de <cite lang={languageOf(article)}>{article.title}</cite> (
                    {shortReference(article) || "sin autores ni revista declarados"}), que queda enlazado como
                    fuente.
                </p>
            )}
            <Input
                label={publication ? "Título (opcional)" : "Título"}
                maxLength={LONGEST_TITLE}
                {...firstFocus}
                error={hasNoTitle ? "Pon un título para encontrar el guion después." : failure}
                value={title}
                onChange={({ target }) => setTyped((last) => ({ ...last, title: target.value }))}
            />
            <Select
                label="Plantilla"
                placeholder={templates.data ? undefined : "Cargando…"}
                hint={template?.description}
                options={(templates.data ?? []).map(({ id, label, publication_kind: kind }) => ({
                    value: id,
                    label: kind ? `${label} (en Publicaciones)` : label,
                }))}
                value={templates.data ? choices.template : ""}
                onChange={({ target }) => choose({ template: target.value })}
            />
            {publication && (
                <Notice
                    title="Esta pieza se escribe en Publicaciones"
                    body="Escritorio es para guiones que se graban o se presentan: vídeo corto, vídeo largo, tutorial y charla. Los posts, hilos, newsletters, carruseles y resúmenes tienen su editor en Publicaciones, con los límites de cada plataforma y su propia revisión. Tus guiones de texto anteriores siguen aquí."
                />
            )}
            <Select
                label="Audiencia"
                options={optionsOf(audiences)}
                value={choices.audience}
                onChange={({ target }) => choose({ audience: target.value as Audience })}
            />
            <ProjectField {...project.field} />
            {usable && usable.length > 0 && (
                <Select
                    label="Línea editorial (opcional)"
                    options={[{ value: "", label: "Sin línea" }, ...usable]}
                    value={line}
                    onChange={({ target }) => choose({ line: target.value })}
                />
            )}
            <TextArea
                label="Idea o notas de partida (opcional)"
                hint={
                    publication
                        ? "Van con la publicación, como notas para ti."
                        : "Se guardan como nota para improvisar: no cuentan como texto verificado ni se leen en el teleprompter."
                }
                rows={3}
                value={notes}
                onChange={({ target }) => setTyped((last) => ({ ...last, notes: target.value }))}
            />
        </FormDialog>
    );
}
