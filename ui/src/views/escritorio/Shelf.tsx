import type { ScriptStatus, ScriptSummary } from "../../api/contracts";
import { InTrash } from "../../features/trash/InTrash";
import type { BoundCommand } from "../../hooks/commands";
import { useKept } from "../../hooks/useKept";
import { useScriptSummaries } from "../../hooks/useScriptSummaries";
import { Button, ToolButton } from "../../kit/Button";
import { formatDate, formatLength } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { SearchField } from "../../kit/SearchField";
import { Segmented } from "../../kit/Segmented";
import { SidePanel } from "../../kit/SplitPane";
import { plainText } from "../../kit/text";
import { VirtualList } from "../../kit/VirtualList";
import { pieceKinds } from "../../labels/pieces";

const filters: { value: ScriptStatus; label: string; empty: string }[] = [
    {
        value: "DRAFT",
        label: "Borradores",
        empty: "Aquí aparecerán tus borradores. Crea un guion desde una plantilla, importa un texto o parte de una transcripción.",
    },
    { value: "APPROVED", label: "Aprobados", empty: "Todavía no has aprobado ningún guion." },
    { value: "ARCHIVED", label: "Archivados", empty: "No hay guiones archivados." },
];

// What always has room, and what is shown of the end of a longer title: by that a variant is told from its original.
const SHORT = 32;
const END = 16;

function Title({ text }: { text: string }) {
    const letters = [...text];
    if (letters.length <= SHORT) return <span>{text}</span>;
    return (
        <span title={text}>
            <span className="sr-only">{text}</span>
            <span className="desk-script__title" aria-hidden>
                <span>{letters.slice(0, -END).join("")}</span>
                <span>{letters.slice(-END).join("")}</span>
            </span>
        </span>
    );
}

type EntryProps = { script: ScriptSummary; isOpen: boolean; onOpen: () => void };

function Entry({ script, isOpen, onOpen }: EntryProps) {
    return (
        <button type="button" className="desk-script" aria-current={isOpen || undefined} onClick={onOpen}>
            <Title text={script.title} />
            <small>
                {pieceKinds[script.kind].label} · {formatLength(script.estimated_seconds)} ·{" "}
                {formatDate(script.updated_at)}
            </small>
        </button>
    );
}

// What the shelf shows, which a new script changes too.
export function useShelfFilter() {
    return useKept<ScriptStatus>("estado del estante", "DRAFT");
}

type NothingProps = {
    search: string;
    status: ScriptStatus;
    // Those that match, but stand elsewhere.
    others: ScriptSummary[];
    onLook: (status: ScriptStatus) => void;
};

function Nothing({ search, status, others, onLook }: NothingProps) {
    const { label, empty } = filters.find(({ value }) => value === status) ?? filters[0];
    const elsewhere = filters
        .map((filter) => ({ ...filter, amount: others.filter((one) => one.status === filter.value).length }))
        .filter(({ amount }) => search && amount > 0);
    return (
        <div className="desk-shelf__empty muted">
            <p>
                {!search
                    ? empty
                    : elsewhere.length > 0
                      ? `En «${label}» ningún guion coincide con «${search}».`
                      : `Ningún guion coincide con «${search}».`}
            </p>
            {elsewhere.map(({ value, label: place, amount }) => (
                <Button key={value} size="sm" onClick={() => onLook(value)}>
                    {`Ver ${amount} en «${place}»`}
                </Button>
            ))}
        </div>
    );
}

type Props = {
    openId: string | null;
    onOpen: (id: string) => void;
    actions: Record<"create" | "importText" | "reuse", BoundCommand>;
    onClose?: () => void;
};

export function Shelf({ openId, onOpen, actions, onClose }: Props) {
    const scripts = useScriptSummaries();
    const [search, setSearch] = useKept("búsqueda del estante", "");
    const [status, setStatus] = useShelfFilter();
    const wanted = plainText(search.trim());
    return (
        <SidePanel
            title="Guiones"
            flush
            onClose={onClose}
            actions={
                <>
                    <ToolButton size="sm" action={actions.importText} />
                    <ToolButton size="sm" action={actions.reuse} />
                </>
            }
        >
            <div className="desk-shelf">
                <div className="desk-shelf__filters">
                    <Button variant="primary" icon="plus" onClick={() => actions.create.run()}>
                        Nuevo guion
                    </Button>
                    <SearchField
                        label="Buscar guion"
                        placeholder="Buscar por título…"
                        value={search}
                        onChange={setSearch}
                    />
                    <Segmented
                        label="Estado de los guiones"
                        options={filters}
                        value={status}
                        onChange={setStatus}
                    />
                    <InTrash of="scripts" search={search} />
                </div>
                <Loaded from={scripts} label="Cargando guiones…">
                    {(all) => {
                        const matching = all.filter(({ title }) => plainText(title).includes(wanted));
                        const shown = matching.filter((script) => script.status === status);
                        if (shown.length === 0)
                            return (
                                <Nothing
                                    search={search.trim()}
                                    status={status}
                                    others={matching}
                                    onLook={setStatus}
                                />
                            );
                        return (
                            <VirtualList
                                label="Lista de guiones"
                                items={shown}
                                height={54}
                                keyOf={({ id }) => id}
                            >
                                {(script) => (
                                    <Entry
                                        script={script}
                                        isOpen={script.id === openId}
                                        onOpen={() => onOpen(script.id)}
                                    />
                                )}
                            </VirtualList>
                        );
                    }}
                </Loaded>
            </div>
        </SidePanel>
    );
}
