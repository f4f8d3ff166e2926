import { useEffect, useId, useRef } from "react";
import type { AreaView } from "../../api/contracts";
import { Badge } from "../../kit/Badge";
import { Button } from "../../kit/Button";
import { Disclosure } from "../../kit/Disclosure";
import { formatDate } from "../../kit/format";
import { tooltip } from "../../kit/Tooltip";
import { areaKinds, meshStatuses } from "../../labels/areas";
import { StrategyCard } from "./StrategyCard";

const literally =
    "Lo que escribes se busca tal cual en títulos y resúmenes, que están casi siempre en inglés.";

function Headings({ view: { area, mesh_status: status, search_term: term } }: { view: AreaView }) {
    if (area.mesh_terms.length > 0)
        return (
            <ul className="area__headings">
                {area.mesh_terms.map(({ ui, name, retrieved_at: at }) => (
                    <li key={ui}>
                        <strong>{name}</strong>{" "}
                        <span className="muted">
                            {ui} · NLM, {formatDate(at)}
                        </span>
                    </li>
                ))}
            </ul>
        );
    if (status === "KEYWORDS_ONLY")
        return <p>Sin descriptores MeSH por decisión tuya: se busca solo por palabras clave. {literally}</p>;
    return (
        <p>
            {term
                ? `Todavía sin descriptores: la NLM no ha dado ninguno que eligieras para «${term}». Pulsa «Resolver MeSH» y prueba con otro término, mejor en inglés.`
                : "Todavía sin descriptores de la NLM. Para buscarlos, pulsa «Resolver MeSH»; hace falta conexión."}{" "}
            {literally}
        </p>
    );
}

type Props = {
    view: AreaView;
    // It has just been saved: the user should see it.
    isNew: boolean;
    refetch: () => Promise<unknown>;
    onEdit: () => void;
    onDelete: () => void;
};

export function AreaCard({ view, isNew, refetch, onEdit, onDelete }: Props) {
    const { area, mesh_status: status, strategies } = view;
    const title = useId();
    const heading = useRef<HTMLHeadingElement>(null);
    useEffect(() => {
        if (isNew) heading.current?.focus();
    }, [isNew]);
    const active = strategies.filter(({ strategy }) => strategy.enabled).length;
    const { help } = meshStatuses[status];
    const edit = status === "PENDING" ? "Resolver MeSH" : "Editar";
    return (
        <article className="area" aria-labelledby={title}>
            <header>
                <h3 id={title} ref={heading} tabIndex={-1}>
                    {area.label}
                </h3>
                <Badge>{areaKinds[area.kind]}</Badge>
                <span aria-description={help} {...tooltip(help)}>
                    <Badge tone={meshStatuses[status].tone}>{meshStatuses[status].label}</Badge>
                </span>
                <div className="vm-row area__actions">
                    <Button size="sm" aria-label={`${edit} «${area.label}»`} onClick={onEdit}>
                        {edit}
                    </Button>
                    <Button
                        decides
                        size="sm"
                        variant="ghost"
                        aria-label={`Eliminar «${area.label}»`}
                        onClick={onDelete}
                    >
                        Eliminar
                    </Button>
                </div>
            </header>
            <Headings view={view} />
            {area.keywords.length > 0 && <p>Palabras clave: {area.keywords.join(" · ")}</p>}
            <p className="muted">
                {area.include_guidelines
                    ? "Vigila también guías y consensos."
                    : "No vigila guías ni consensos."}
            </p>
            <Disclosure summary={`Estrategias de búsqueda (${active} de ${strategies.length} activas)`}>
                {strategies.map((strategy) => (
                    <StrategyCard key={strategy.strategy.id} view={strategy} refetch={refetch} />
                ))}
            </Disclosure>
        </article>
    );
}
