import { useMemo, useState } from "react";
import type { BatchAction, ContentPiece, PieceKind, WorkflowStatus } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { StatusChip } from "../../../features/review/StatusChip";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useAddress } from "../../../hooks/useAddress";
import { Badge } from "../../../kit/Badge";
import { Button } from "../../../kit/Button";
import { Combobox } from "../../../kit/Combobox";
import { type Column, DataTable, type Sorting } from "../../../kit/DataTable";
import { FormDialog } from "../../../kit/Dialog";
import { Input, Select } from "../../../kit/Field";
import { count, formatDay } from "../../../kit/format";
import { Panel } from "../../../kit/Page";
import { nothing, type Selection } from "../../../kit/selection";
import {
    pieceKinds,
    pieceStatusLabel,
    statusesSetByHand,
    tellTwins,
    visibleTags,
    workflowStatuses,
} from "../../../labels/pieces";

type BatchProps = { ids: string[]; onClear: () => void };

const batchStatuses = statusesSetByHand
    .filter((status) => status !== "ARCHIVED")
    .map((status) => ({ value: status, label: workflowStatuses[status] }));

// Always there: rows that made room for it would move away under the pointer.
function Batch({ ids, onClear }: BatchProps) {
    const [tag, setTag] = useState("");
    const batch = useAction(
        async (action: BatchAction, extra: { tag?: string; status?: WorkflowStatus } = {}) => {
            const { changed, skipped } = await rpc("library.batch", {
                entity: "piece",
                ids,
                action,
                ...extra,
            });
            const failures = skipped.filter(({ reason }) => reason !== "Sin cambios");
            if (failures.length > 0)
                notify.warn(
                    `${count(changed, "cambiada", "cambiadas")}, ${failures.length} sin cambiar`,
                    failures[0].reason,
                );
            else notify.ok(count(changed, "pieza actualizada", "piezas actualizadas"));
        },
    );
    const disabled = batch.busy || ids.length === 0;
    const common = { size: "sm", disabled } as const;
    return (
        <div className="vm-toolbar archive-batch" role="toolbar" aria-label="Acciones por lote">
            {/* The row that the arrows come to says itself that it is chosen. */}
            <span role="status" data-told={ids.length === 1 || undefined}>
                {ids.length > 0 ? count(ids.length, "seleccionada", "seleccionadas") : "Ninguna seleccionada"}
            </span>
            <Button decides {...common} onClick={() => batch.run("ARCHIVE")}>
                Archivar
            </Button>
            <Button {...common} onClick={() => batch.run("RESTORE")}>
                Restaurar
            </Button>
            <Combobox
                hideLabel
                label="Cambiar estado"
                placeholder="Cambiar estado…"
                options={batchStatuses}
                disabled={disabled}
                value={null}
                onChange={(status) => batch.run("SET_STATUS", { status })}
            />
            <Input
                hideLabel
                label="Etiqueta"
                placeholder="Etiqueta"
                value={tag}
                onChange={({ target }) => setTag(target.value)}
                onEnter={() => !disabled && tag.trim() && batch.run("ADD_TAG", { tag })}
            />
            <Button
                {...common}
                disabled={disabled || !tag.trim()}
                onClick={() => batch.run("ADD_TAG", { tag })}
            >
                Añadir etiqueta
            </Button>
            <Button
                decides
                {...common}
                disabled={disabled || !tag.trim()}
                onClick={() => batch.run("REMOVE_TAG", { tag })}
            >
                Quitar etiqueta
            </Button>
            <Button decides size="sm" variant="ghost" disabled={batch.busy} onClick={onClear}>
                Quitar selección
            </Button>
        </div>
    );
}

function NewPiece({ project, onClose }: { project: string; onClose: () => void }) {
    const [title, setTitle] = useState("");
    const [kind, setKind] = useState<PieceKind>("SHORT_VIDEO_VERTICAL");
    const create = useAction(async () => {
        await rpc("library.piece_create", { project_id: project, kind, title, tags: [] });
        notify.ok("Pieza creada");
        onClose();
    });
    return (
        <FormDialog
            open
            title="Nueva pieza"
            confirmLabel="Crear pieza"
            disabled={!title.trim()}
            busy={create.busy}
            onSubmit={create.run}
            onClose={onClose}
        >
            <Input
                label="Título"
                maxLength={200}
                value={title}
                onChange={({ target }) => setTitle(target.value)}
            />
            <Select
                label="Tipo"
                options={Object.entries(pieceKinds).map(([value, { label }]) => ({ value, label }))}
                value={kind}
                onChange={({ target }) => setKind(target.value as PieceKind)}
            />
        </FormDialog>
    );
}

const checks = {
    all: "Seleccionar todas las piezas",
    of: ({ title }: ContentPiece) => `Seleccionar «${title}»`,
};
const statusOrder = Object.keys(workflowStatuses);
const ROW = 34;
const HEAD = 34;
const MOST_ROWS = 12;

export function Pieces({ project, pieces }: { project: string; pieces: ContentPiece[] }) {
    // The newest first. By their last change they would move away from under the pointer with each action.
    const rows = useMemo(
        () => pieces.toSorted((one, other) => other.created_at.localeCompare(one.created_at)),
        [pieces],
    );
    const twins = useMemo(() => tellTwins(rows), [rows]);
    const address = useAddress("archivo");
    const [selection, setSelection] = useState<Selection>(nothing);
    const [sorting, setSorting] = useState<Sorting | null>(null);
    const [isCreating, setIsCreating] = useState(false);
    const open = ({ id }: ContentPiece) => address.put({ pieza: id }, { replace: true });
    const selected = pieces.filter(({ id }) => selection.ids.has(id)).map(({ id }) => id);
    const columns: Column<ContentPiece>[] = [
        {
            key: "title",
            title: "Pieza",
            width: "minmax(13rem, 3fr)",
            sort: ({ title }) => title,
            cell: (piece) => (
                <span className="archive-piece">
                    <button type="button" onClick={() => open(piece)}>
                        {piece.title}
                    </button>
                    {twins.has(piece.id) && <small className="muted">{twins.get(piece.id)}</small>}
                    {visibleTags(piece.tags).map((tag) => (
                        <Badge key={tag}>{tag}</Badge>
                    ))}
                </span>
            ),
        },
        {
            key: "kind",
            title: "Tipo",
            width: "minmax(6rem, 1fr)",
            sort: ({ kind }) => pieceKinds[kind].label,
            cell: ({ kind }) => pieceKinds[kind].label,
        },
        {
            key: "status",
            title: "Estado",
            width: "7.5rem",
            sort: ({ status }) => statusOrder.indexOf(status),
            cell: pieceStatusLabel,
        },
        {
            key: "review",
            title: "Revisión",
            width: "11.5rem",
            cell: ({ review_status: status }) => <StatusChip status={status} />,
        },
        {
            key: "date",
            title: "Fecha",
            width: "6rem",
            sort: ({ scheduled_for: date }) => date,
            cell: ({ scheduled_for: date }) => (date ? formatDay(date) : "—"),
        },
    ];
    return (
        <Panel
            title={`Piezas (${pieces.length})`}
            flush
            actions={
                <Button size="sm" icon="plus" onClick={() => setIsCreating(true)}>
                    Nueva pieza
                </Button>
            }
        >
            {pieces.length === 0 ? (
                <p className="archive-note muted">
                    Este proyecto aún no tiene piezas. Una pieza es la unidad que se revisa y se exporta: un
                    clip, un post, un carrusel… Puedes crearla aquí o dejar que nazca al grabar o al convertir
                    una idea.
                </p>
            ) : (
                <>
                    <Batch ids={selected} onClear={() => setSelection(nothing)} />
                    <div style={{ height: Math.min(pieces.length, MOST_ROWS) * ROW + HEAD }}>
                        <DataTable
                            label="Piezas del proyecto"
                            columns={columns}
                            rows={rows}
                            selection={selection}
                            onSelect={setSelection}
                            sorting={sorting}
                            onSort={setSorting}
                            onOpen={open}
                            checks={checks}
                        />
                    </div>
                </>
            )}
            {isCreating && <NewPiece project={project} onClose={() => setIsCreating(false)} />}
        </Panel>
    );
}
