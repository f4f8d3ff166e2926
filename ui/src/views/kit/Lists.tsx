import { useMemo, useState } from "react";
import { notify } from "../../hooks/notify";
import { useKept } from "../../hooks/useKept";
import { Badge } from "../../kit/Badge";
import { Button } from "../../kit/Button";
import { Card } from "../../kit/Card";
import { type Column, DataTable, type Sorting } from "../../kit/DataTable";
import { count, formatDate } from "../../kit/format";
import { Menu, type MenuItem } from "../../kit/Menu";
import { Panel } from "../../kit/Page";
import { SearchField } from "../../kit/SearchField";
import { type BoardColumn, SortableBoard, SortableList } from "../../kit/Sortable";
import { nothing } from "../../kit/selection";
import { plainText } from "../../kit/text";
import { VirtualList } from "../../kit/VirtualList";

type Source = { id: string; title: string; year: number; citations: number; read_at: string };

const subjects = [
    "Sal y tensión arterial",
    "Sueño y memoria",
    "Vacunas en embarazadas",
    "Dieta mediterránea",
    "Café",
];

const manySources = Array.from(
    { length: 10_000 },
    (_, index): Source => ({
        id: String(index),
        title: `${subjects[index % subjects.length]} (${index + 1})`,
        year: 1990 + ((index * 7) % 36),
        citations: (index * 7919) % 2_000,
        read_at: new Date(Date.UTC(2026, 0, 1 + (index % 300))).toISOString(),
    }),
);

const columns: Column<Source>[] = [
    {
        key: "title",
        title: "Título",
        width: "minmax(16rem, 3fr)",
        cell: ({ title }) => title,
        sort: ({ title }) => title,
    },
    {
        key: "year",
        title: "Año",
        width: "5rem",
        align: "end",
        cell: ({ year }) => year,
        sort: ({ year }) => year,
    },
    {
        key: "citations",
        title: "Citas",
        width: "6rem",
        align: "end",
        cell: ({ citations }) => citations,
        sort: ({ citations }) => citations,
    },
    {
        key: "read",
        title: "Leída",
        width: "9rem",
        cell: ({ read_at }) => formatDate(read_at),
        sort: ({ read_at }) => read_at,
    },
    {
        key: "kind",
        title: "Tipo",
        width: "8rem",
        cell: ({ year }) => (year > 2015 ? <Badge tone="info">Ensayo</Badge> : <Badge>Revisión</Badge>),
    },
];

const checks = {
    all: "Seleccionar todas las fuentes",
    of: ({ title }: Source) => `Seleccionar «${title}»`,
};

function actionsFor(amount: number): MenuItem[] {
    if (amount === 0) return [];
    const chosen = count(amount, "fuente", "fuentes");
    return [
        {
            label: "Abrir",
            icon: "book",
            keys: "Intro",
            disabled: amount > 1,
            run: () => notify.info("Abierta"),
        },
        { label: `Copiar ${chosen}`, icon: "copy", run: () => notify.ok(`Has copiado ${chosen}`) },
        "separator",
        { label: "Eliminar", icon: "trash", danger: true, run: () => notify.warn(`Has eliminado ${chosen}`) },
    ];
}

function ManyRows() {
    const [query, setQuery] = useKept("búsqueda", "");
    const [selection, setSelection] = useKept("selección", nothing);
    const [sorting, setSorting] = useKept<Sorting | null>("orden", null);
    const rows = useMemo(
        () => manySources.filter(({ title }) => plainText(title).includes(plainText(query))),
        [query],
    );
    return (
        <Panel
            flush
            title={count(rows.length, "fuente", "fuentes")}
            actions={
                <>
                    <SearchField label="Filtrar fuentes" value={query} onChange={setQuery} />
                    <Menu
                        label="Acciones de la selección"
                        align="end"
                        items={actionsFor(selection.ids.size)}
                    />
                </>
            }
        >
            <div style={{ height: "24rem" }}>
                <DataTable
                    label="Fuentes"
                    {...{ columns, rows, selection, sorting, checks }}
                    onSelect={setSelection}
                    onSort={setSorting}
                    onOpen={({ title }) => notify.info(title)}
                    actions={(chosen) => actionsFor(chosen.length)}
                />
            </div>
        </Panel>
    );
}

const scenes = ["Gancho", "Contexto", "Tesis", "Límites", "Cierre"].map((label) => ({ id: label, label }));

function moved<Item extends { id: string }>(items: Item[], id: string, index: number) {
    const rest = items.filter((item) => item.id !== id);
    rest.splice(index, 0, ...items.filter((item) => item.id === id));
    return rest;
}

function Order() {
    const [items, setItems] = useState(scenes);
    return (
        <Panel title="Orden">
            <SortableList
                label="Escenas"
                items={items}
                onMove={(id, index) => setItems(moved(items, id, index))}
            >
                {({ label }) => label}
            </SortableList>
        </Panel>
    );
}

type Piece = { id: string; label: string };

const pieces: BoardColumn<Piece>[] = [
    {
        id: "idea",
        title: "Ideas",
        items: [
            { id: "1", label: "Sal oculta" },
            { id: "2", label: "Dormir seis horas" },
        ],
    },
    { id: "guion", title: "Guion", items: [{ id: "3", label: "Vacuna de la gripe" }] },
    { id: "montaje", title: "Montaje", items: [] },
    { id: "publicado", title: "Publicadas", items: [{ id: "4", label: "Café y corazón" }], isClosed: true },
];

function Board() {
    const [board, setBoard] = useState(pieces);
    function move(id: string, column: string, index: number) {
        const piece = board.flatMap(({ items }) => items).find((item) => item.id === id);
        if (!piece) return;
        setBoard(
            board.map((each) => {
                const items = each.items.filter((item) => item.id !== id);
                if (each.id === column) items.splice(index, 0, piece);
                return { ...each, items };
            }),
        );
    }
    return (
        <Panel title="Tablero">
            <div style={{ height: "18rem" }}>
                <SortableBoard columns={board} onMove={move}>
                    {({ label }) => label}
                </SortableBoard>
            </div>
        </Panel>
    );
}

export function Lists() {
    const [chosen, setChosen] = useState(subjects[0]);
    const [open, setOpen] = useState<string | null>(null);
    return (
        <>
            <ManyRows />
            <Order />
            <Board />
            <Panel title="Lista larga" flush>
                <div style={{ height: "16rem" }}>
                    <VirtualList
                        label="Fuentes por orden de llegada"
                        items={manySources}
                        height={41}
                        keyOf={({ id }) => id}
                    >
                        {({ id, title, year }) => (
                            <div className="vm-list__item">
                                <Button
                                    variant="ghost"
                                    aria-current={id === open || undefined}
                                    onClick={() => setOpen(id)}
                                >
                                    {title} {year}
                                </Button>
                            </div>
                        )}
                    </VirtualList>
                </div>
            </Panel>
            <Panel title="Tarjetas">
                <div className="vm-cards">
                    {subjects.slice(0, 3).map((subject) => (
                        <Card
                            key={subject}
                            title={subject}
                            icon="bulb"
                            isSelected={subject === chosen}
                            aside={<Menu label={`Más de ${subject}`} align="end" items={actionsFor(1)} />}
                            onOpen={() => setChosen(subject)}
                        >
                            <p className="muted">Una idea que te preguntaron en la consulta.</p>
                        </Card>
                    ))}
                </div>
            </Panel>
        </>
    );
}
