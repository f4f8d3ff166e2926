import { Link } from "react-router";
import type { NoveltiesView, NoveltyItem } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { NoticeBadges } from "../../features/sources/NoticeBadges";
import { languageOf } from "../../features/sources/references";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useKept } from "../../hooks/useKept";
import { useMethod } from "../../hooks/useMethod";
import { Badge } from "../../kit/Badge";
import { Button } from "../../kit/Button";
import { Select } from "../../kit/Field";
import { formatDate } from "../../kit/format";
import { Icon } from "../../kit/Icon";
import { Loaded } from "../../kit/Loaded";
import { addresses, viewAddress } from "../../labels/addresses";
import { strategyPurposes } from "../../labels/areas";
import { posts } from "../../labels/publications";
import { isBlocking, publicationTypesOf } from "../../labels/sources";

const availabilities = {
    METADATA_ONLY: "Solo se han consultado los datos de la ficha",
    ABSTRACT: "Solo se han consultado título y resumen",
    FULL_TEXT: "Con texto aportado por ti",
};

const formats = [
    ...posts.map(({ network, label }) => ({ value: network, label })),
    { value: "hilo", label: "Hilo" },
    { value: "newsletter", label: "Newsletter" },
    { value: "resumen", label: "Resumen de investigación" },
    { value: "texto-video", label: "Texto acompañante del vídeo" },
];

// Why an article is there, in the words of the strategies that have found it.
const reasonsOf = ({ found_by: places }: NoveltyItem, { strategies, areas }: NoveltiesView) =>
    places.map((place) => {
        const { strategy, provider_label: provider, resolved_query: query } = strategies[place];
        const area = areas.find(({ id }) => id === strategy.focus_area_id)?.label ?? "";
        return { strategy, query, area, search: `${provider} · ${strategyPurposes[strategy.purpose]}` };
    });

type DetailProps = { sources: string[]; reasons: ReturnType<typeof reasonsOf> };

function Detail({ sources, reasons }: DetailProps) {
    const record = useMethod("store.source", { id: sources[0] }, { changes: ["source"] });
    const sightings = useMethod(
        "library.novelty_sightings",
        { source_ids: sources },
        { changes: ["novelty"] },
    );
    const time = { time: true };
    return (
        <div className="novedades-detail">
            <h3>Resumen (tal como lo devuelve el proveedor)</h3>
            <Loaded from={record} label="Leyendo el resumen…">
                {({ abstract_text: abstract }) =>
                    abstract ? (
                        <p lang="en" className="novedades-abstract">
                            {abstract}
                        </p>
                    ) : (
                        <p>El proveedor no devuelve resumen para este registro.</p>
                    )
                }
            </Loaded>
            <h3>Estrategia que lo trajo</h3>
            {reasons.map(({ strategy, query, area, search }) => {
                const seen = sightings.data?.find(({ strategy_id: id }) => id === strategy.id);
                return (
                    <div key={strategy.id}>
                        <p>
                            <strong>
                                {search} · «{area}»
                            </strong>
                        </p>
                        <p>{strategy.explanation}</p>
                        <p className="mono">{query}</p>
                        {seen && (
                            <p className="vm-section__help">
                                Visto por primera vez el {formatDate(seen.first_seen_at, time)}; última vez en
                                los resultados el {formatDate(seen.last_seen_at, time)}.
                            </p>
                        )}
                    </div>
                );
            })}
            {record.data && (
                <p className="vm-section__help">
                    Registro obtenido el {formatDate(record.data.retrieved_at, time)} y comprobado por última
                    vez el {formatDate(record.data.last_checked_at, time)}.{" "}
                    <span className="mono">{record.data.canonical_url}</span> ·{" "}
                    <Link to={addresses.source(sources[0])}>Abrir la fuente en Revisión</Link>
                </p>
            )}
        </div>
    );
}

export const useOpenCard = () => useKept<string | null>("ficha abierta", null);

type Props = {
    item: NoveltyItem;
    // Since the last visit.
    isNew: boolean;
    view: NoveltiesView;
    refetch: () => Promise<unknown>;
};

export function Card({ item, isNew, view, refetch }: Props) {
    const { idea_id: idea } = item;
    const [source] = item.source_ids;
    const reasons = reasonsOf(item, view);
    const [open, setOpen] = useOpenCard();
    const [format, setFormat] = useKept("formato", "linkedin");
    const isOpen = open === source;
    const save = useAction(async () => {
        const { created } = await rpc("library.novelty_to_idea", { source_id: source });
        if (created)
            notify.ok(
                "Guardada como idea",
                "Está en tu tablón de Ideas, con su origen y la fuente enlazada.",
            );
        else notify.info("Ya estaba en tus ideas", "Esta fuente ya tenía una idea en el tablón.");
        await refetch();
    });
    const title = item.title || "(sin título)";
    return (
        <article className="novedades-card" aria-label={title}>
            <h2 lang={languageOf(item)}>{title}</h2>
            <p className="muted">
                {item.citation || "Sin autores ni revista declarados"}{" "}
                {item.pmid && <span className="mono">PMID {item.pmid}</span>}{" "}
                {item.doi && <span className="mono">doi:{item.doi}</span>}
            </p>
            <p className="novedades-badges">
                {isNew && (
                    <Badge tone="accent" icon="bell">
                        Nuevo
                    </Badge>
                )}
                <NoticeBadges notices={item.notices} />
                {publicationTypesOf(item).map((type) => (
                    <Badge tone="outline" key={type}>
                        {type}
                    </Badge>
                ))}
                <small>{availabilities[item.text_availability]}</small>
            </p>
            {item.notices.some(isBlocking) && (
                <p className="novedades-blocked">
                    <Icon name="octagon" size={16} /> Esta publicación consta como retractada o retirada. No
                    la uses como respaldo de una afirmación.
                </p>
            )}
            <p className="muted">
                Por qué aparece: {reasons.map(({ search, area }) => `${search} · área «${area}»`).join("; ")}
            </p>
            <div className="vm-row novedades-actions">
                {idea ? (
                    <Link className="vm-btn vm-btn--sm" to={addresses.idea(idea)}>
                        <Icon name="bulb" /> Ver la idea
                    </Link>
                ) : (
                    <Button size="sm" icon="bulb" busy={save.busy} onClick={() => save.run()}>
                        Guardar como idea
                    </Button>
                )}
                <Select
                    label="Formato de la publicación"
                    hideLabel
                    options={formats}
                    value={format}
                    onChange={({ target }) => setFormat(target.value)}
                />
                <Link
                    className="vm-btn vm-btn--sm"
                    to={viewAddress("publicaciones", { nueva: format, fuente: source })}
                >
                    Crear publicación
                </Link>
                <Link
                    className="vm-btn vm-btn--sm"
                    to={viewAddress("publicaciones", { nueva: "carrusel", fuente: source })}
                >
                    Crear carrusel
                </Link>
                <Link
                    className="vm-btn vm-btn--sm"
                    to={viewAddress("escritorio", { nuevo: "1", fuente: source })}
                >
                    Crear guion
                </Link>
                <Button
                    size="sm"
                    variant="ghost"
                    aria-expanded={isOpen}
                    onClick={() => setOpen(isOpen ? null : source)}
                >
                    {isOpen ? "Ocultar detalle" : "Resumen y consulta"}
                </Button>
            </div>
            {isOpen && <Detail sources={item.source_ids} reasons={reasons} />}
        </article>
    );
}
