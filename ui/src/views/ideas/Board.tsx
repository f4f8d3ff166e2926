import { useCallback, useEffect, useRef } from "react";
import { Link } from "react-router";
import type { IdeaOrigin, IdeaStatus, IdeaView } from "../../api/contracts";
import { useAddress } from "../../hooks/useAddress";
import { useMethod } from "../../hooks/useMethod";
import { Badge } from "../../kit/Badge";
import { Select } from "../../kit/Field";
import { formatDate, formatDay } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { Empty } from "../../kit/Page";
import { SplitPane } from "../../kit/SplitPane";
import { tooltip } from "../../kit/Tooltip";
import { type ListHandle, VirtualList } from "../../kit/VirtualList";
import { viewAddress } from "../../labels/addresses";
import { audiences } from "../../labels/audiences";
import { optionsOf } from "../../labels/codes";
import { ideaGroups, ideaOrigins } from "../../labels/ideas";
import { pieceKinds } from "../../labels/pieces";
import { Details } from "./Details";
import { useFeeds, useFilters, useLines } from "./shared";

const worrying = ["RETRACTED", "WITHDRAWN", "EXPRESSION_OF_CONCERN"];
const isShown = (tag: string) => !/^(estado-previo|efeméride|clip):/.test(tag);

type RowProps = {
    view: IdeaView;
    isOpen: boolean;
    // As a ref, of the button that opens it.
    onShown?: (button: HTMLElement | null) => void;
    onOpen: () => void;
};

function Row({ view, isOpen, onShown, onOpen }: RowProps) {
    const { idea, line_name: line, sources, explanation } = view;
    const score = Math.round(explanation.score);
    const facts = [
        ideaOrigins[idea.origin],
        formatDate(idea.origin_date),
        line ?? "Sin línea",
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
                    onClick={onOpen}
                >
                    {idea.title}
                </button>
                <p className="muted">{facts.filter(Boolean).join(" · ")}</p>
            </div>
            <p className="ideas-tags">
                {sources.some(({ notices }) => notices.some((notice) => worrying.includes(notice))) && (
                    <Badge tone="warn" icon="triangle">
                        Fuente con aviso
                    </Badge>
                )}
                {idea.tags
                    .filter(isShown)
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

function Status() {
    const feeds = useFeeds().data;
    if (!feeds) return <p className="ideas-status muted" />;
    return (
        <p className="ideas-status muted">
            {feeds.last_refresh_at
                ? `Último control: ${formatDate(feeds.last_refresh_at, { time: true })}`
                : "Todavía no se han consultado las fuentes"}{" "}
            {feeds.offline_mode && "· Modo sin conexión activado "}· Que no haya novedades aquí no significa
            que no exista nueva evidencia.{" "}
            <Link to={viewAddress("novedades")}>Ver las novedades de tus áreas</Link>
        </p>
    );
}

function Filters() {
    const address = useAddress("ideas");
    const [filters, setFilters] = useFilters();
    const lines = useLines();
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
    // The last place of the open one: where it leaves the list, the next one stands there.
    const place = useRef(0);
    const index = ideas.data?.findIndex(({ idea }) => idea.id === open) ?? -1;
    if (index >= 0) place.current = index;
    const seen = useRef<string | null>(null);
    useEffect(() => {
        if (seen.current === open || !ideas.data || ideas.isFetching) return;
        seen.current = open;
        if (index >= 0) list.current?.show(index);
        // One that a link leads to may be in no list that is shown.
        else if (open && (filters.status || filters.line || filters.origin)) {
            seen.current = null;
            setFilters({ status: "", line: "", origin: "" });
        }
    });

    const show = (id: string | null) => address.put({ idea: id }, { replace: true });

    // The idea whose button gets the focus as soon as it is there, which takes a while in a long list.
    const awaited = useRef<string | null>(null);
    const takeFocus = useCallback((button: HTMLElement | null) => {
        if (!button || !awaited.current) return;
        awaited.current = null;
        button.focus({ preventScroll: true });
    }, []);

    function goTo(wanted: number, views: IdeaView[]) {
        const next = views[Math.max(0, Math.min(wanted, views.length - 1))]?.idea.id;
        if (!next || next === open) return;
        awaited.current = next;
        show(next);
    }

    // From one idea to the next, with the keys.
    function onKeyDown(event: React.KeyboardEvent) {
        const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
        if (!step || !(event.target as Element).closest(".ideas-row")) return;
        event.preventDefault();
        goTo(place.current + step, ideas.data ?? []);
    }

    // After a decision: whoever goes through fifty ideas goes on to the next, also where the decided one stays in sight.
    async function goOn() {
        const at = place.current;
        const { data = [] } = await ideas.refetch();
        const others = data.filter(({ idea }) => idea.id !== open);
        if (data.length === 0) show(null);
        else goTo(at, others);
    }

    return (
        // biome-ignore lint/a11y/noStaticElementInteractions: the buttons inside take the keys
        <div className="ideas-board" onKeyDown={onKeyDown}>
            <Filters />
            <Status />
            <Loaded from={ideas} label="Cargando ideas…">
                {(views) =>
                    views.length === 0 ? (
                        <Empty
                            icon="bulb"
                            title={
                                filters.status === "NEW"
                                    ? "No hay ideas nuevas"
                                    : "No hay ideas con estos filtros."
                            }
                            body={
                                filters.status === "NEW" &&
                                "Pulsa «Actualizar» para consultar tus líneas editoriales, o añade tú una duda de tu audiencia, una guía o un tema propio. Vellamor no inventa tendencias: solo propone lo que puede enlazar a un origen."
                            }
                        />
                    ) : (
                        <SplitPane
                            name="ideas-detalle"
                            label="la idea abierta"
                            side="right"
                            size={440}
                            min={360}
                            max={760}
                            pane={
                                index >= 0 ? (
                                    <Details
                                        key={views[index].idea.id}
                                        view={views[index]}
                                        onDecided={goOn}
                                    />
                                ) : (
                                    <Empty
                                        icon="bulb"
                                        title="Elige una idea"
                                        body="Verás de dónde sale, qué la respalda y por qué está en ese lugar."
                                    />
                                )
                            }
                        >
                            <VirtualList
                                label="Tablón de ideas"
                                items={views}
                                height={57}
                                keyOf={({ idea }) => idea.id}
                                steady={open}
                                handle={list}
                            >
                                {(view) => (
                                    <Row
                                        view={view}
                                        isOpen={view.idea.id === open}
                                        onShown={view.idea.id === open ? takeFocus : undefined}
                                        onOpen={() => show(view.idea.id === open ? null : view.idea.id)}
                                    />
                                )}
                            </VirtualList>
                        </SplitPane>
                    )
                }
            </Loaded>
        </div>
    );
}
