import { useMemo, useState } from "react";
import { Link } from "react-router";
import type { PublicationListItem } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { StatusChip } from "../../../features/review/StatusChip";
import { InTrash } from "../../../features/trash/InTrash";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { useSettled } from "../../../hooks/useSettled";
import { IconButton } from "../../../kit/Button";
import { type Column, DataTable, type Sorting } from "../../../kit/DataTable";
import { ConfirmDialog } from "../../../kit/Dialog";
import { Select } from "../../../kit/Field";
import { count, formatDate } from "../../../kit/format";
import { Icon } from "../../../kit/Icon";
import { inForce } from "../../../kit/inForce";
import { Loaded } from "../../../kit/Loaded";
import { Empty } from "../../../kit/Page";
import { Spinner } from "../../../kit/Progress";
import { SearchField } from "../../../kit/SearchField";
import { nothing } from "../../../kit/selection";
import { tooltip } from "../../../kit/Tooltip";
import { addresses } from "../../../labels/addresses";
import { audiences } from "../../../labels/audiences";
import { kindOptions, publicationStatus } from "../../../labels/publications";
import { type Filters, filtered, noFilters, platformOptions, statusOptions } from "./filters";

type Row = PublicationListItem & { id: string; notes: string[] };

// What else is to be known of it, in a few words each.
function notesOf(
    item: PublicationListItem,
    titles: Map<string, string>,
    lines: Map<string, string>,
    behind: ReadonlySet<string>,
) {
    const { piece, variant_axis: axis, variants, line_id: line } = item;
    const notes: (string | undefined)[] = [behind.has(piece.id) ? "Su guion ha cambiado" : undefined];
    if (axis) {
        const original = titles.get(piece.derived_from_piece_id ?? "");
        const how =
            axis === "AUDIENCE" && piece.audience
                ? `para ${audiences[piece.audience].toLowerCase()}`
                : "de formato";
        notes.push(`Variante ${how}${original ? ` de «${original}»` : ""}`);
    }
    if (variants > 0) notes.push(count(variants, "variante", "variantes"));
    notes.push(lines.get(line ?? ""));
    if (piece.scheduled_for) notes.push(`Prevista el ${formatDate(piece.scheduled_for)}`);
    return notes.filter((note) => note !== undefined);
}

function Title({ row }: { row: Row }) {
    const about = [...row.notes, row.excerpt || "Sin texto todavía"].join(" · ");
    return (
        <span className="pub-row">
            <Link to={addresses.publication(row.id)} {...tooltip(row.piece.title)}>
                {row.piece.title}
            </Link>
            <span className="muted" {...tooltip(about)}>
                {about}
            </span>
        </span>
    );
}

const inParts = ["THREAD", "CAROUSEL", "NEWSLETTER", "RESEARCH_SUMMARY"];

function Length({ row }: { row: Row }) {
    const format = (value: number) => value.toLocaleString("es-ES");
    const isLimited = row.limit > 0 && !inParts.includes(row.piece.kind);
    return (
        <span {...tooltip(row.over_limit ? "Supera el límite" : count(row.units, "unidad", "unidades"))}>
            {row.over_limit && <Icon name="triangle" size={12} />} {format(row.chars)}
            {isLimited && ` / ${format(row.limit)}`}
            {row.units > 1 && ` · ${row.units} unidades`}
            {row.over_limit && <span className="sr-only"> supera el límite</span>}
        </span>
    );
}

function State({ row }: { row: Row }) {
    const { label, icon } = publicationStatus(row.piece.status);
    return (
        <span className="pub-state">
            <Icon name={icon} size={14} /> {label}
        </span>
    );
}

function useRowActions() {
    const [running, setRunning] = useState<string | null>(null);
    const [removed, setRemoved] = useState<Row | null>(null);
    const archive = useAction(async ({ id }: Row) => {
        setRunning(id);
        await rpc("editorial.publication_set_status", { piece_id: id, status: "ARCHIVED" }).finally(() =>
            setRunning(null),
        );
        notify.ok("Publicación archivada");
    });
    const unarchive = useAction(async ({ id }: Row) => {
        setRunning(id);
        await rpc("editorial.publication_unarchive", { piece_id: id }).finally(() => setRunning(null));
        notify.ok("Publicación restaurada");
    });
    const remove = useAction(async (row: Row) => {
        await rpc("editorial.publication_delete", { piece_id: row.id }).finally(() => setRemoved(null));
        notify.ok("Publicación eliminada");
    });
    const actionsOf = (row: Row) =>
        row.piece.status === "ARCHIVED"
            ? [
                  {
                      label: `Restaurar «${row.piece.title}»`,
                      icon: "undo" as const,
                      decides: true,
                      disabled: running === row.id,
                      run: () => unarchive.run(row),
                  },
                  {
                      label: `Eliminar «${row.piece.title}»`,
                      icon: "trash" as const,
                      danger: true,
                      disabled: running === row.id,
                      run: () => setRemoved(row),
                  },
              ]
            : [
                  {
                      label: `Archivar «${row.piece.title}»`,
                      icon: "archive" as const,
                      decides: true,
                      disabled: running === row.id,
                      run: () => archive.run(row),
                  },
              ];
    const dialog = (
        <ConfirmDialog
            open={removed !== null}
            danger
            title={`¿Eliminar «${removed?.piece.title}»?`}
            confirmLabel="Eliminar publicación"
            busy={remove.busy}
            onConfirm={() => removed && remove.run(removed)}
            onClose={() => setRemoved(null)}
        >
            Se eliminan el texto, su revisión y su historial de versiones. Esta acción no se puede deshacer.
            Las fuentes vinculadas siguen en tu biblioteca.
        </ConfirmDialog>
    );
    return { actionsOf, dialog };
}

type FiltersProps = {
    value: Filters;
    lines: { value: string; label: string }[];
    onChange: (filters: Filters) => void;
};

function FilterRow({ value, lines, onChange }: FiltersProps) {
    const select = (name: keyof Filters, label: string, options: { value: string; label: string }[]) => (
        <Select
            label={label}
            hideLabel
            options={options}
            value={value[name]}
            onChange={({ target }) => onChange({ ...value, [name]: target.value })}
        />
    );
    return (
        <div className="pub-filters">
            <SearchField
                label="Buscar por título o texto"
                placeholder="Buscar por título o texto…"
                value={value.search}
                onChange={(search) => onChange({ ...value, search })}
            />
            {select("status", "Estado", statusOptions)}
            {select("kind", "Tipo", [{ value: "", label: "Todos los tipos" }, ...kindOptions])}
            {select("platform", "Plataforma", platformOptions)}
            {select("line", "Línea editorial", [{ value: "", label: "Todas las líneas" }, ...lines])}
            <InTrash of="publications" search={value.search} />
        </div>
    );
}

function NothingFound({ isFiltered }: { isFiltered: boolean }) {
    return isFiltered ? (
        <Empty
            icon="filter"
            title="Ninguna publicación coincide con los filtros"
            body="Cambia el estado, el tipo, la plataforma o la línea, o borra la búsqueda."
        />
    ) : (
        <Empty
            icon="send"
            title="Aún no tienes publicaciones"
            body="Elige arriba el tipo de pieza para empezar en blanco, o usa «Partir de…» para arrancar desde una fuente, una idea, un guion o una transcripción. Lo que escribas aquí se revisa con las mismas reglas que un vídeo antes de darlo por aprobado."
        />
    );
}

// The list has the beginnings of the texts only.
function useFoundInText(search: string) {
    const wanted = useSettled(search.trim());
    const { data, error, isPlaceholderData } = useMethod(
        "editorial.publications_find",
        wanted ? { text: wanted } : null,
        { changes: ["piece", "script"], isFleeting: true },
    );
    // What was found for the last letters isn't what these find.
    const isSearching = search.trim() !== wanted || (wanted !== "" && !error && (!data || isPlaceholderData));
    const found = useMemo(() => new Set(isSearching ? [] : data), [isSearching, data]);
    return { found, isSearching };
}

export function List({ onOpen }: { onOpen: (id: string) => void }) {
    const publications = useMethod("editorial.publications", {}, { changes: ["piece", "script", "project"] });
    const lines = useMethod("store.lines", {}, { changes: ["line"] });
    const lineOptions = lines.data && [
        { value: "NONE", label: "Sin línea" },
        ...lines.data.filter(({ archived }) => !archived).map(({ id, name }) => ({ value: id, label: name })),
    ];
    const [kept, setFilters] = useKept("filtros", noFilters);
    const line = inForce(kept.line, lineOptions);
    const filters = useMemo(() => ({ ...kept, line }), [kept, line]);
    const { found, isSearching } = useFoundInText(filters.search);
    const [selection, setSelection] = useKept("selección", nothing);
    const [sorting, setSorting] = useKept<Sorting | null>("orden", null);
    const { actionsOf, dialog } = useRowActions();
    const behind = useMethod("editorial.publications_behind", {}, { changes: ["piece", "script"] });
    const rows = useMemo(() => {
        const items = publications.data ?? [];
        const titles = new Map(items.map(({ piece }) => [piece.id, piece.title]));
        const names = new Map((lines.data ?? []).map(({ id, name }) => [id, name]));
        return filtered(items, filters, found).map((item) => ({
            ...item,
            id: item.piece.id,
            notes: notesOf(item, titles, names, new Set(behind.data)),
        }));
    }, [publications.data, lines.data, behind.data, filters, found]);

    const columns: Column<Row>[] = [
        {
            key: "title",
            title: "Publicación",
            width: "minmax(14rem, 1fr)",
            cell: (row) => <Title row={row} />,
            sort: (row) => row.piece.title,
        },
        {
            key: "kind",
            title: "Tipo",
            width: "11rem",
            cell: ({ piece, kind_label: label, platform_label: platform }) =>
                piece.kind === "CAROUSEL" ? `${label} · ${platform.replace(/\s*\(.*\)$/, "")}` : label,
            sort: (row) => row.kind_label,
        },
        {
            key: "length",
            title: "Extensión",
            width: "9rem",
            cell: (row) => <Length row={row} />,
            sort: (row) => row.chars,
        },
        {
            key: "status",
            title: "Estado",
            width: "7rem",
            cell: (row) => <State row={row} />,
            sort: (row) => publicationStatus(row.piece.status).label,
        },
        {
            key: "review",
            title: "Revisión",
            width: "5rem",
            cell: (row) => <StatusChip compact status={row.piece.review_status} />,
        },
        {
            key: "updated",
            title: "Actualizada",
            width: "6.5rem",
            cell: (row) => formatDate(row.piece.updated_at),
            sort: (row) => row.piece.updated_at,
        },
        {
            key: "actions",
            title: "Acciones",
            width: "5rem",
            align: "end",
            cell: (row) =>
                actionsOf(row).map(({ label, icon, disabled, run }) => (
                    <IconButton
                        key={label}
                        size="sm"
                        icon={icon}
                        label={label}
                        disabled={disabled}
                        onClick={run}
                    />
                )),
        },
    ];

    return (
        <>
            <FilterRow value={filters} lines={lineOptions ?? []} onChange={setFilters} />
            <div className="pub-table">
                <Loaded from={publications} label="Cargando publicaciones…">
                    {() =>
                        rows.length === 0 && isSearching ? (
                            <Spinner label="Buscando…" />
                        ) : rows.length === 0 ? (
                            <NothingFound
                                isFiltered={JSON.stringify(filters) !== JSON.stringify(noFilters)}
                            />
                        ) : (
                            <DataTable<Row>
                                label="Publicaciones"
                                columns={columns}
                                rows={rows}
                                selection={selection}
                                onSelect={setSelection}
                                sorting={sorting}
                                onSort={setSorting}
                                onOpen={({ id }) => onOpen(id)}
                                actions={(chosen) => (chosen.length === 1 ? actionsOf(chosen[0]) : [])}
                            />
                        )
                    }
                </Loaded>
            </div>
            {dialog}
        </>
    );
}
