import { Link } from "react-router";
import type { NoveltyItem, NoveltyReason } from "../../api/contracts";
import { rpc } from "../../api/rpc";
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
import { isBlocking, sourceNotices } from "../../labels/sources";

const availabilities = {
    METADATA_ONLY: "Solo se han consultado los metadatos",
    ABSTRACT: "Solo se han consultado título y resumen",
    FULL_TEXT: "Texto completo disponible",
};

const formats = [
    { value: "linkedin", label: "Post de LinkedIn" },
    { value: "instagram", label: "Post de Instagram" },
    { value: "x", label: "Post de X" },
    { value: "facebook", label: "Post de Facebook" },
    { value: "hilo", label: "Hilo" },
    { value: "newsletter", label: "Newsletter" },
    { value: "resumen", label: "Resumen de investigación" },
    { value: "texto-video", label: "Texto acompañante de vídeo" },
];

const usual = ["Journal Article", "article"];

const placeOf = ({ provider_label: provider, purpose, area_label: area }: NoveltyReason) =>
    [provider, strategyPurposes[purpose], area] as const;

function Detail({ item: { source, reasons } }: { item: NoveltyItem }) {
    const record = useMethod("store.source", { id: source.id }, { changes: ["source"] });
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
            {reasons.map((reason) => {
                const [provider, purpose, area] = placeOf(reason);
                return (
                    <div key={reason.strategy_id}>
                        <p>
                            <strong>
                                {provider} · {purpose} · «{area}»
                            </strong>
                        </p>
                        <p>{reason.explanation}</p>
                        <p className="mono">{reason.query}</p>
                        <p className="vm-section__help">
                            Visto por primera vez el {formatDate(reason.first_seen_at, time)}; última vez en
                            los resultados el {formatDate(reason.last_seen_at, time)}.
                        </p>
                    </div>
                );
            })}
            <p className="vm-section__help">
                Registro obtenido el {formatDate(source.retrieved_at, time)} y comprobado por última vez el{" "}
                {formatDate(source.last_checked_at, time)}.{" "}
                <span className="mono">{source.canonical_url}</span> ·{" "}
                <Link to={addresses.source(source.id)}>Abrir la fuente en Revisión</Link>
            </p>
        </div>
    );
}

export const useOpenCard = () => useKept<string | null>("ficha abierta", null);

type Props = { item: NoveltyItem; refetch: () => Promise<unknown> };

export function Card({ item, refetch }: Props) {
    const { source, reasons, idea_id: idea } = item;
    const [open, setOpen] = useOpenCard();
    const [format, setFormat] = useKept("formato", "linkedin");
    const isOpen = open === source.id;
    const save = useAction(async () => {
        const { created } = await rpc("library.novelty_to_idea", { source_id: source.id });
        if (created)
            notify.ok(
                "Guardada como idea",
                "Está en tu tablón de Ideas, con su origen y la fuente enlazada.",
            );
        else notify.info("Ya estaba en tus ideas", "Esta fuente ya tenía una idea en el tablón.");
        await refetch();
    });
    const [first] = source.authors;
    const author = first?.family && `${first.family}${source.authors.length > 1 ? " et al." : ""}`;
    const language = source.language === "spa" || source.language === "es" ? "es" : "en";
    return (
        <article className="novedades-card" aria-label={source.title || "(sin título)"}>
            <h2 lang={language}>{source.title || "(sin título)"}</h2>
            <p className="muted">
                {[author, source.journal, source.year].filter(Boolean).join(" · ") ||
                    "Sin autores ni revista declarados"}{" "}
                {source.pmid && <span className="mono">PMID {source.pmid}</span>}{" "}
                {source.doi && <span className="mono">doi:{source.doi}</span>}
            </p>
            <p className="novedades-badges">
                {source.notices.map((notice) => (
                    <Badge
                        key={notice}
                        tone={isBlocking(notice) ? "danger" : "warn"}
                        icon={isBlocking(notice) ? "octagon" : "triangle"}
                    >
                        {sourceNotices[notice]}
                    </Badge>
                ))}
                {source.publication_types
                    .filter((type) => !usual.includes(type))
                    .slice(0, 3)
                    .map((type) => (
                        <span lang="en" key={type}>
                            <Badge tone="outline">{type}</Badge>
                        </span>
                    ))}
                <small>{availabilities[source.text_availability]}</small>
            </p>
            {source.notices.some(isBlocking) && (
                <p className="novedades-blocked">
                    <Icon name="octagon" size={16} /> Esta publicación consta como retractada o retirada. No
                    la uses como respaldo de una afirmación.
                </p>
            )}
            <p className="muted">
                Por qué aparece:{" "}
                {reasons
                    .map((reason) => {
                        const [provider, purpose, area] = placeOf(reason);
                        return `${provider} · ${purpose} · área «${area}»`;
                    })
                    .join("; ")}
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
                    to={viewAddress("publicaciones", { nueva: format, fuente: source.id })}
                >
                    Crear publicación
                </Link>
                <Link
                    className="vm-btn vm-btn--sm"
                    to={viewAddress("publicaciones", { nueva: "carrusel", fuente: source.id })}
                >
                    Crear carrusel
                </Link>
                <Link
                    className="vm-btn vm-btn--sm"
                    to={viewAddress("escritorio", { nuevo: "1", fuente: source.id })}
                >
                    Crear guion
                </Link>
                <Button
                    size="sm"
                    variant="ghost"
                    aria-expanded={isOpen}
                    onClick={() => setOpen(isOpen ? null : source.id)}
                >
                    {isOpen ? "Ocultar detalle" : "Resumen y consulta"}
                </Button>
            </div>
            {isOpen && <Detail item={item} />}
        </article>
    );
}
