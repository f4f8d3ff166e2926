import { type RefCallback, useCallback, useEffect, useRef } from "react";
import { Link } from "react-router";
import type { IdeaOrigin, IdeaStatus, IdeaSummary } from "../../api/contracts";
import { useAddress } from "../../hooks/useAddress";
import { useKept } from "../../hooks/useKept";
import { useMethod } from "../../hooks/useMethod";
import { useStable } from "../../hooks/useStable";
import { Badge } from "../../kit/Badge";
import { Select } from "../../kit/Field";
import { count, formatDate, formatDay } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { Empty } from "../../kit/Page";
import { SplitPane } from "../../kit/SplitPane";
import { tooltip } from "../../kit/Tooltip";
import { type ListHandle, VirtualList } from "../../kit/VirtualList";
import { viewAddress } from "../../labels/addresses";
import { audiences } from "../../labels/audiences";
import { optionsOf } from "../../labels/codes";
import { ideaGroups, ideaOrigins } from "../../labels/ideas";
import { pieceKinds, visibleTags } from "../../labels/pieces";
import { OpenIdea } from "./Details";
import { useFeeds, useFilters, useLines } from "./shared";

type RowProps = {
    idea: IdeaSummary;
    isOpen: boolean;
    // Of the button that opens it.
    onShown?: RefCallback<HTMLElement>;
    onOpen: () => void;
    onClose: () => void;
};

function Row({ idea, isOpen, onShown, onOpen, onClose }: RowProps) {
    const { score } = idea;
    const facts = [
        ideaOrigins[idea.origin],
        // A day of the calendar, wherever the sun stands: it comes as midnight in Greenwich.
        formatDate(idea.origin === "HEALTH_DAY" ? idea.origin_date.slice(0, 10) : idea.origin_date),
        idea.line_name ?? "Sin línea",
        idea.audience && audiences[idea.audience],
        idea.suggested_kind && pieceKinds[idea.suggested_kind].label,
        idea.postponed_until && `Pospuesta hasta el ${formatDay(idea.postponed_until)}`,
    ];
    return (
        <div className="ideas-row" data-open={isOpen || undefined}>
            <p
                className="ideas-score mono"
                {...tooltip("Relevancia de 0 a 100, calculada con reglas que puedes inspeccionar")}
            >
                <span className="sr-only">Relevancia {score} sobre 100</span>
                <span aria-hidden="true">{score}</span>
                <meter aria-hidden="true" min={0} max={100} value={score} />
            </p>
            <div>
                <button
                    type="button"
                    ref={onShown}
                    className="ideas-open"
                    aria-current={isOpen || undefined}
                    // The arrows have opened it already for whoever presses Enter there.
                    onClick={({ detail: clicks }) => (isOpen && clicks > 0 ? onClose() : onOpen())}
                >
                    {idea.title}
                </button>
                <p className="muted">{facts.filter(Boolean).join(" · ")}</p>
            </div>
            <p className="ideas-tags">
                {idea.has_warning && (
                    <Badge tone="warn" icon="triangle">
                        Fuente con aviso
                    </Badge>
                )}
                {visibleTags(idea.tags)
                    .slice(0, 4)
                    .map((tag) => (
                        <Badge key={tag} tone="outline">
                            {tag}
                        </Badge>
                    ))}
            </p>
        </div>
    );
}

// As many as the board is given, the latest ones.
const MOST_LISTED = 5_000;

function Status({ isCut }: { isCut: boolean }) {
    const feeds = useFeeds().data;
    if (!feeds) return <p className="ideas-status muted" />;
    const silent = feeds.feeds.filter(({ last_error: error }) => error).length;
    return (
        <p className="ideas-status muted">
            {isCut && "Se muestran las 5000 ideas más recientes; las demás se encuentran con Ctrl K. · "}
            {feeds.last_refresh_at
                ? `Último control: ${formatDate(feeds.last_refresh_at, { time: true })}`
                : "Todavía no se han consultado las fuentes"}
            {silent > 0 &&
                ` (${silent} de ${count(feeds.feeds.length, "consulta", "consultas")} sin respuesta)`}{" "}
            {feeds.offline_mode && "· Modo sin conexión activado "}· Que no haya novedades aquí no significa
            que no exista nueva evidencia.{" "}
            <Link to={viewAddress("novedades")}>Ver las novedades de tus áreas</Link>
        </p>
    );
}

function Filters() {
    const address = useAddress("ideas");
    const [filters, setFilters] = useFilters();
    const lines = useLines() ?? [];
    return (
        <div className="ideas-filters">
            <Select
                label="Estado"
                hideLabel
                options={[...optionsOf(ideaGroups), { value: "", label: "Todas" }]}
                value={filters.status}
                onChange={({ target }) => {
                    setFilters((last) => ({ ...last, status: target.value as IdeaStatus | "" }));
                    address.put({ idea: null });
                }}
            />
            <Select
                label="Línea editorial"
                hideLabel
                options={[{ value: "", label: "Todas las líneas" }, ...lines]}
                value={filters.line}
                onChange={({ target }) => setFilters((last) => ({ ...last, line: target.value }))}
            />
            <Select
                label="Origen"
                hideLabel
                options={[{ value: "", label: "Cualquier origen" }, ...optionsOf(ideaOrigins)]}
                value={filters.origin}
                onChange={({ target }) =>
                    setFilters((last) => ({ ...last, origin: target.value as IdeaOrigin | "" }))
                }
            />
        </div>
    );
}

export function Board() {
    const address = useAddress("ideas");
    const [filters, setFilters] = useFilters();
    const list = useRef<ListHandle>(null);
    const open = address.get("idea");
    const ideas = useMethod(
        "library.ideas",
        {
            status: filters.status || undefined,
            line_id: filters.line || undefined,
            origin: filters.origin || undefined,
        },
        { changes: ["idea", "source", "line"] },
    );
    // How far the author has come. An idea that sinks because the order has learned something doesn't take him along.
    const index = ideas.data?.findIndex(({ id }) => id === open) ?? -1;
    const place = useRef({ open, index: 0 });
    if (index >= 0) {
        const last = place.current;
        place.current = { open, index: last.open === open ? Math.min(last.index, index) : index };
    }

    // The one that was brought into sight last. Whoever comes back finds the list as he left it.
    const [seen, setSeen] = useKept<string | null>("a la vista", null);
    const missed = useRef<string | null>(null);
    useEffect(() => {
        if (seen === open || !ideas.data) return;
        if (!open || index >= 0) {
            setSeen(open);
            if (open) list.current?.show(index);
        } else if (missed.current !== open) {
            // It may be newer than the list.
            missed.current = open;
            void ideas.refetch();
        } else if (!ideas.isFetching && (filters.status || filters.line || filters.origin)) {
            setFilters({ status: "", line: "", origin: "" });
        }
    });

    const isUnfiltered = filters.status === "NEW" && !filters.line && !filters.origin;
    const show = (id: string | null) => address.put({ idea: id }, { replace: true });

    // The idea whose button gets the focus as soon as it is there. That takes a while in a long list, and a new order
    // may make the button anew.
    const awaited = useRef<string | null>(null);
    const keepFocus = useCallback(
        (button: HTMLElement | null) => {
            if (awaited.current === open) {
                awaited.current = null;
                button?.focus({ preventScroll: true });
            }
            return () => {
                if (document.activeElement === button) awaited.current ??= open;
            };
        },
        [open],
    );

    function goTo(idea: IdeaSummary | undefined) {
        if (!idea || idea.id === open) return;
        awaited.current = idea.id;
        show(idea.id);
    }

    // Whoever goes through fifty ideas goes on to the next after each decision, also where the decided one stays in
    // sight, and needn't wait for the new order. If he has opened another one meanwhile, that stays.
    const afterDecision = useStable({
        goOn(decided: string) {
            if (decided !== open) return;
            const at = place.current.index;
            const next = ideas.data?.[index === at ? at + 1 : at];
            if (next) goTo(next);
            else void ideas.refetch().then(({ data = [] }) => afterDecision.goBack(decided, data));
        },
        // From the end of the list.
        goBack(decided: string, rows: IdeaSummary[]) {
            if (decided !== open) return;
            if (rows.length > 0) goTo(rows.findLast(({ id }) => id !== decided));
            else show(null);
        },
    });

    return (
        <div className="ideas-board">
            <Filters />
            <Status isCut={ideas.data?.length === MOST_LISTED} />
            <SplitPane
                name="ideas-detalle"
                label="la idea abierta"
                side="right"
                size={440}
                min={360}
                max={760}
                isOpen={open !== null || Boolean(ideas.data?.length)}
                pane={
                    open ? (
                        <OpenIdea key={open} id={open} onDecided={afterDecision.goOn} />
                    ) : (
                        <Empty
                            icon="bulb"
                            title="Elige una idea"
                            body="Verás de dónde sale, qué la respalda y por qué está en ese lugar."
                        />
                    )
                }
            >
                <Loaded from={ideas} label="Cargando ideas…">
                    {(rows) =>
                        rows.length === 0 ? (
                            <Empty
                                icon="bulb"
                                title={
                                    isUnfiltered ? "No hay ideas nuevas" : "No hay ideas con estos filtros."
                                }
                                body={
                                    isUnfiltered &&
                                    "Pulsa «Actualizar» para consultar tus líneas editoriales, o añade tú una duda de tu audiencia, una guía o un tema propio. Vellamor no inventa tendencias: solo propone lo que puede enlazar a un origen."
                                }
                            />
                        ) : (
                            <VirtualList
                                label="Tablón de ideas"
                                items={rows}
                                height={57}
                                keyOf={({ id }) => id}
                                steady={open}
                                handle={list}
                                onGo={({ id }) => show(id)}
                            >
                                {(idea) => (
                                    <Row
                                        idea={idea}
                                        isOpen={idea.id === open}
                                        onShown={idea.id === open ? keepFocus : undefined}
                                        onOpen={() => show(idea.id)}
                                        onClose={() => show(null)}
                                    />
                                )}
                            </VirtualList>
                        )
                    }
                </Loaded>
            </SplitPane>
        </div>
    );
}
