import { useEffect, useRef, useState } from "react";
import type { NoveltiesOutcome, NoveltiesView, NoveltyItem } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { FocusAreasEditor } from "../../features/areas/FocusAreasEditor";
import { StrategyCard } from "../../features/areas/StrategyCard";
import { queueInTurn, waitForJob } from "../../hooks/jobs";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useAddress } from "../../hooks/useAddress";
import { useIsRunning } from "../../hooks/useJob";
import { useKept } from "../../hooks/useKept";
import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { Select } from "../../kit/Field";
import { count, formatDate } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { Empty, Page, Panel } from "../../kit/Page";
import { Spinner } from "../../kit/Progress";
import { TabPanel, Tabs } from "../../kit/Tabs";
import { Switch } from "../../kit/Toggle";
import { VirtualList } from "../../kit/VirtualList";
import { Alerts } from "./Alerts";
import { Card, useOpenCard } from "./Card";
import { OpenAlexKey } from "./OpenAlexKey";
import "./novedades.css";

const description =
    "Artículos y guías recientes de tus áreas, traídos por estrategias de búsqueda que puedes ver y cambiar.";
const LONGEST_SEARCH = 10 * 60_000;

// Of a search that leaves out nothing but services that can't be reached. Those that nobody has looked at may have come
// by an earlier one.
function tell(outcome: NoveltiesOutcome, unseen: number) {
    const { offline, ok, failed, skipped, rate_limited: limited, new_items: found } = outcome;
    if (offline)
        return notify.warn(
            "Sin conexión",
            "No se ha consultado ninguna fuente. Se muestra lo último guardado.",
        );
    if (ok === 0)
        return notify.warn(
            "No se ha podido consultar ninguna fuente",
            "Mira los avisos de esta pantalla. Se muestra lo último guardado.",
        );
    const silent = limited + failed + skipped;
    const asked = count(ok, "estrategia consultada", "estrategias consultadas");
    const missing = count(silent, "estrategia no obtuvo respuesta", "estrategias no obtuvieron respuesta");
    notify.ok(
        found > 0
            ? count(found, "novedad nueva", "novedades nuevas")
            : unseen > 0
              ? `Nada más: sigues teniendo ${count(unseen, "novedad", "novedades")} desde tu última visita`
              : silent > 0
                ? "Sin novedades nuevas en las fuentes que han respondido"
                : "Sin novedades nuevas desde la última consulta",
        silent > 0 ? `${asked}; ${missing} (mira los avisos).` : `${asked}.`,
    );
}

// Only who has asked for it is told how it went.
function useSearch(countNew: () => number) {
    const isRunning = useIsRunning("library.novelties_refresh");
    const search = async (force: boolean) => {
        const queue = () => rpc("library.novelties_refresh", { force });
        const queued = await (force ? queueInTurn("novedades", queue) : queue());
        const { state, error, result } = await waitForJob(queued.id, LONGEST_SEARCH);
        if (state === "FAILED" && error) notify.warn("No se han podido buscar novedades", error.message);
        else if (force && state === "SUCCEEDED" && result) tell(result as NoveltiesOutcome, countNew());
    };
    // What the page begins by itself keeps nobody from asking: with a new key, another search comes after it.
    const begun = useAction(() => search(false));
    const asked = useAction(() => search(true));
    return { begin: begun.run, ask: asked.run, busy: begun.busy || asked.busy || isRunning };
}

function emptyText(view: NoveltiesView, isGuidelines: boolean, isSearching: boolean) {
    if (isGuidelines && !view.strategies.some(({ strategy }) => strategy.purpose === "GUIDELINES"))
        return "Ninguna de tus áreas vigila guías. Actívalo al editar un área en «Mis áreas».";
    if (view.offline_mode)
        return "Sin conexión no se consulta ninguna fuente. Aquí aparecerá lo que traigan tus estrategias cuando vuelvas a conectarte.";
    if (isSearching) return "Se están consultando tus estrategias. Lo que traigan aparecerá aquí.";
    const active = view.strategies.filter(({ strategy }) => strategy.enabled);
    if (active.length === 0)
        return "Todas tus estrategias están desactivadas, así que no se busca nada. Actívalas en la pestaña «Estrategias».";
    // An outcome is that of the query as it is now.
    const asked = active.filter(({ strategy }) => strategy.last_outcome);
    if (active.length > 0 && asked.length === 0)
        return "Tus estrategias aún no se han ejecutado. Pulsa «Buscar ahora».";
    if (asked.length < active.length)
        return "Algunas de tus estrategias son nuevas o han cambiado, y aún no se han ejecutado. Pulsa «Buscar ahora».";
    const answered = asked.filter(({ strategy }) => strategy.last_outcome === "OK").length;
    if (answered < asked.length)
        return answered === 0
            ? "Ninguna fuente ha respondido, y no se sabe si hay novedades. Mira los avisos de esta pantalla."
            : `Solo han respondido ${answered} de ${asked.length} búsquedas, y no han traído nada. De las demás no se sabe: mira los avisos.`;
    return "Tus estrategias no han traído nada en su ventana de fechas. No significa que no haya nueva evidencia: revisa la consulta en la pestaña «Estrategias» o amplía la ventana. Las palabras clave, y el nombre de un área sin descriptores MeSH, se buscan tal como los escribes: ponlos en inglés («asthma» en vez de «asma»), el idioma en el que se publica casi todo.";
}

const useTab = () => useKept<string>("pestaña", "articulos");

type BodyProps = {
    view: NoveltiesView;
    // What was found later is new on this visit.
    since: string;
    refetch: () => Promise<unknown>;
    isSearching: boolean;
};

type ItemsProps = BodyProps & { items: NoveltyItem[]; label: string };

function Items({ view, since, refetch, isSearching, items, label }: ItemsProps) {
    const [open] = useOpenCard();
    const [, setTab] = useTab();
    if (items.length === 0)
        return (
            <Empty
                icon="book"
                title="Nada por ahora"
                body={emptyText(view, items === view.guidelines, isSearching)}
                action={!isSearching && <Button onClick={() => setTab("areas")}>Ver mis áreas</Button>}
            />
        );
    return (
        <VirtualList
            label={label}
            items={items}
            height={190}
            keyOf={({ source_ids: [id] }) => id}
            steady={open}
        >
            {(item) => <Card item={item} isNew={item.first_seen_at > since} view={view} refetch={refetch} />}
        </VirtualList>
    );
}

// A service that has more gives the next ones to the next search.
function Fetched({ strategies }: NoveltiesView) {
    const searched = strategies.filter(
        ({ strategy, last_total: total }) =>
            strategy.enabled &&
            strategy.purpose === "ARTICLES" &&
            total !== null &&
            strategy.last_result_count !== null,
    );
    const sum = (numbers: (number | null)[]) => numbers.reduce<number>((all, one) => all + (one ?? 0), 0);
    const fetched = sum(searched.map(({ strategy }) => strategy.last_result_count));
    const total = sum(searched.map(({ last_total }) => last_total));
    if (total <= fetched) return null;
    return (
        <p className="novedades-fetched muted">
            {`${fetched.toLocaleString("es-ES")} de ${total.toLocaleString("es-ES")} resultados traídos. «Buscar ahora» trae los siguientes.`}
        </p>
    );
}

const Articles = (props: BodyProps) => (
    <>
        <Fetched {...props.view} />
        <Items {...props} items={props.view.articles} label="Artículos" />
    </>
);
const Guidelines = (props: BodyProps) => (
    <Items {...props} items={props.view.guidelines} label="Guías y consensos" />
);

function Strategies({ view, refetch }: BodyProps) {
    const availability = useMethod("library.strategy_ai_availability", {}, { changes: ["ai_provider"] });
    return (
        <div className="novedades-scroll">
            <p className="muted">
                Estas son las consultas exactas que se envían. Puedes editarlas, probarlas contra el proveedor
                sin guardar nada y volver a la generada por reglas. {availability.data?.note}
            </p>
            {view.strategies.map((strategy) => (
                <StrategyCard
                    key={strategy.strategy.id}
                    view={strategy}
                    area={view.areas.find(({ id }) => id === strategy.strategy.focus_area_id)?.label ?? ""}
                    refetch={refetch}
                />
            ))}
        </div>
    );
}

function Areas() {
    return (
        <div className="novedades-scroll">
            <Panel title="Mis áreas">
                <FocusAreasEditor />
            </Panel>
        </div>
    );
}

const tabs = [
    { value: "articulos", label: "Artículos", count: "articles", Body: Articles },
    { value: "guias", label: "Guías y consensos", count: "guidelines", Body: Guidelines },
    { value: "estrategias", label: "Estrategias", count: "strategies", Body: Strategies },
    { value: "areas", label: "Mis áreas", count: "areas", Body: Areas },
] as const;

type FoundProps = Omit<BodyProps, "isSearching"> & {
    search: ReturnType<typeof useSearch>;
    takesFocus: boolean;
};

function Found({ view, since, refetch, search, takesFocus }: FoundProps) {
    const place = useRef<HTMLDivElement>(null);
    const [isFocusLost] = useState(takesFocus);
    useEffect(() => {
        if (isFocusLost) place.current?.focus();
    }, [isFocusLost]);
    const address = useAddress("novedades");
    const [tab, setTab] = useTab();
    const [isAskingKey, setIsAskingKey] = useState(false);
    const { value, Body } = tabs.find((other) => other.value === tab) ?? tabs[0];
    const active = view.strategies.filter(({ strategy }) => strategy.enabled).length;
    const turn = useAction(async (enabled: boolean) => {
        await rpc("library.novelties_set_auto", { enabled });
        await refetch();
    });
    return (
        <div ref={place} className="novedades" tabIndex={-1}>
            <div className="novedades-tools">
                <Select
                    label="Área"
                    hideLabel
                    options={[
                        { value: "", label: "Todas mis áreas" },
                        ...view.areas.map(({ id, label, mesh_status: mesh }) => ({
                            value: id,
                            label: mesh === "PENDING" ? `${label} (MeSH pendiente)` : label,
                        })),
                    ]}
                    value={address.get("area") ?? ""}
                    onChange={({ target }) => address.put({ area: target.value || null }, { replace: true })}
                />
                {search.busy ? (
                    <Spinner label="Consultando PubMed y OpenAlex…" />
                ) : (
                    <p className="muted">
                        {view.last_success_at
                            ? `Última consulta correcta: ${formatDate(view.last_success_at, { time: true })}.`
                            : "Aún no se ha consultado ninguna fuente."}{" "}
                        {count(active, "estrategia activa", "estrategias activas")}.
                    </p>
                )}
                <Switch
                    label="Buscar al abrir y cada pocas horas"
                    disabled={turn.busy}
                    checked={view.auto_refresh}
                    onCheckedChange={turn.run}
                />
            </div>
            <Alerts view={view} onUseKey={() => setIsAskingKey(true)} />
            <Tabs
                label="Secciones de Novedades"
                idPrefix="novedades"
                tabs={tabs.map((one) => {
                    const fresh = newIn(
                        one.count === "articles" || one.count === "guidelines" ? view[one.count] : [],
                        since,
                    );
                    return {
                        value: one.value as string,
                        label: `${one.label} (${view[one.count].length})${fresh > 0 ? ` · ${count(fresh, "nuevo", "nuevos")}` : ""}`,
                    };
                })}
                value={value}
                onChange={setTab}
            />
            <TabPanel idPrefix="novedades" value={value}>
                <Body view={view} since={since} refetch={refetch} isSearching={search.busy} />
            </TabPanel>
            <p className="novedades-note muted">{view.note}</p>
            {isAskingKey && (
                <OpenAlexKey onSaved={() => search.ask()} onClose={() => setIsAskingKey(false)} />
            )}
        </div>
    );
}

const newIn = (items: NoveltyItem[], since: string) =>
    items.filter(({ first_seen_at: found }) => found > since).length;

// Since when something is new: since what the last visit has shown. What comes during this one is new on it, and on no
// other.
function useLastVisit(view: NoveltiesView | undefined, isWhole: boolean) {
    const [since, setSince] = useState<string | null>(null);
    if (view && since === null) setSince(view.seen_until);
    const latest = [...(view?.articles ?? []), ...(view?.guidelines ?? [])].reduce(
        (last, { first_seen_at: found }) => (found > last ? found : last),
        "",
    );
    const isLater = view !== undefined && isWhole && latest > view.seen_until;
    useEffect(() => {
        // Who doesn't hear of it marks the same ones once more.
        if (isLater) void rpc("library.novelties_seen", { until: latest }).catch(() => {});
    }, [isLater, latest]);
    return since ?? view?.seen_until ?? "";
}

export default function Novedades() {
    const address = useAddress("novedades");
    const area = address.get("area");
    const novelties = useMethod(
        "library.novelties",
        { focus_area_id: area ?? undefined },
        { changes: ["novelty", "search_strategy", "brand_profile", "idea", "connection"] },
    );
    const view = novelties.data;
    const since = useLastVisit(view, area === null);
    const search = useSearch(() => (view ? newIn([...view.articles, ...view.guidelines], since) : 0));
    // An area that is gone has no novelties, and none is chosen any more.
    const isGone = area !== null && view?.areas.every(({ id }) => id !== area) === true;
    useEffect(() => {
        if (isGone) address.put({ area: null }, { replace: true });
    });
    const isWanted = Boolean(view && !view.offline_mode && view.auto_refresh && view.strategies.length > 0);
    const hasSearched = useRef(false);
    useEffect(() => {
        if (!isWanted || hasSearched.current) return;
        hasSearched.current = true;
        void search.begin();
    });
    // With the first area and without the last one the page is another, and what had the focus is gone.
    const hadAreas = useRef<boolean | null>(null);
    useEffect(() => {
        if (view) hadAreas.current = view.areas.length > 0;
    }, [view]);
    if (view?.areas.length === 0)
        return (
            <Page title="Novedades" description={description}>
                <FocusAreasEditor takesFocus={hadAreas.current === true} />
            </Page>
        );
    const canSearch = view && !view.offline_mode && view.strategies.some(({ strategy }) => strategy.enabled);
    return (
        <Page
            flush
            title="Novedades"
            description={description}
            actions={
                <Button
                    variant="primary"
                    icon="refresh"
                    busy={search.busy}
                    disabled={!canSearch}
                    onClick={() => search.ask()}
                >
                    Buscar ahora
                </Button>
            }
        >
            <Loaded from={novelties} label="Cargando novedades…">
                {(data) => (
                    <Found
                        view={data}
                        since={since}
                        refetch={novelties.refetch}
                        search={search}
                        takesFocus={hadAreas.current === false}
                    />
                )}
            </Loaded>
        </Page>
    );
}
