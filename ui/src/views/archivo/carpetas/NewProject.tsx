import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { FormDialog } from "../../../kit/Dialog";
import { Input, Select, TextArea } from "../../../kit/Field";
import { inForce } from "../../../kit/inForce";

type Props = { onClose: () => void; onCreated: (id: string) => void };

const blank = { name: "", description: "", line: "", series: "", newSeries: "" };

const none = (label: string) => ({ value: "", label });

export function NewProject({ onClose, onCreated }: Props) {
    const [kept, setForm] = useKept("proyecto nuevo", blank);
    const lines = useMethod("store.lines", {}, { changes: ["line"] });
    const usable = lines.data
        ?.filter(({ archived }) => !archived)
        .map(({ id, name }) => ({ value: id, label: name }));
    const form = { ...kept, line: inForce(kept.line, usable) };
    const change = (part: Partial<typeof form>) => setForm({ ...form, ...part });
    const series = useMethod("library.series_list", form.line ? { line_id: form.line } : null, {
        changes: ["series"],
    });
    const offeredSeries = series.data?.map(({ id, name }) => ({ value: id, label: name }));
    const chosenSeries = form.line && inForce(form.series, offeredSeries);

    const create = useAction(async () => {
        const newSeries = form.line ? form.newSeries.trim() : "";
        const chosen = newSeries
            ? (await rpc("library.series_create", { line_id: form.line, name: newSeries })).id
            : chosenSeries;
        const project = await rpc("projects.create", {
            name: form.name,
            description: form.description,
            line_id: form.line || null,
            series_id: chosen || null,
        });
        setForm(blank);
        notify.ok(
            "Proyecto creado",
            "Tiene su propia carpeta con originales, copias ligeras, derivados y exportaciones.",
        );
        onCreated(project.id);
    });

    return (
        <FormDialog
            open
            title="Nuevo proyecto"
            confirmLabel="Crear proyecto"
            disabled={!form.name.trim()}
            busy={create.busy}
            onSubmit={create.run}
            onCancel={() => {
                setForm(blank);
                onClose();
            }}
            onClose={onClose}
        >
            <Input
                label="Nombre"
                maxLength={200}
                value={form.name}
                onChange={({ target }) => change({ name: target.value })}
            />
            <TextArea
                label="Descripción (opcional)"
                rows={2}
                value={form.description}
                onChange={({ target }) => change({ description: target.value })}
            />
            <Select
                label="Línea editorial"
                hint={lines.data?.length === 0 ? "Las líneas editoriales se crean en Perfil." : undefined}
                options={[none("Sin línea"), ...(usable ?? [])]}
                value={form.line}
                onChange={({ target }) => change({ line: target.value, series: "" })}
            />
            {form.line && (
                <>
                    <Select
                        label="Serie"
                        options={[none("Sin serie"), ...(offeredSeries ?? [])]}
                        value={chosenSeries}
                        onChange={({ target }) => change({ series: target.value })}
                    />
                    <Input
                        label="…o crea una serie nueva"
                        value={form.newSeries}
                        onChange={({ target }) => change({ newSeries: target.value })}
                    />
                </>
            )}
        </FormDialog>
    );
}
