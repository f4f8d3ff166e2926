import type { AlertKind, WatchKind } from "../api/contracts";
import { count } from "../kit/format";
import type { IconName } from "../kit/icons";
import { labelOf } from "./codes";

export const alertKinds: Record<AlertKind, { label: string; icon: IconName }> = {
    RETRACTION: { label: "Retractación", icon: "octagon" },
    CORRECTION: { label: "Corrección publicada", icon: "info" },
    EXPRESSION_OF_CONCERN: { label: "Expresión de preocupación", icon: "triangle" },
    PUBLISHED_VERSION_OF_PREPRINT: { label: "Preprint ya publicado", icon: "info" },
    NEW_POTENTIALLY_RELEVANT_ARTICLE: { label: "Nuevo artículo potencialmente relevante", icon: "bell" },
    DEMONSTRATED_CONSENSUS_CHANGE: { label: "Cambio demostrado de consenso (marcado por ti)", icon: "flag" },
};

export const watchKinds: Record<WatchKind, string> = {
    DOI: "DOI",
    PMID: "PMID",
    PUBMED_QUERY: "Consulta de PubMed",
};

const outcomes = {
    OK: "Comprobada",
    OFFLINE: "Sin conexión (fecha anterior conservada)",
    NOT_FOUND: "No encontrado",
    PARTIAL: "No ha respondido PubMed o Crossref, que informan de las retractaciones",
    REFUSED: "PubMed no acepta esta consulta: revisa cómo está escrita",
    SWITCHED_OFF: "Desactivada por ti",
};

// What the last look at a watched work or query has brought.
export function watchOutcome(outcome: string | null) {
    if (!outcome) return "—";
    // The first time, a query only learns what there is.
    const found = /^OK \(.* (\d+) resultados\)$/.exec(outcome)?.[1];
    return found
        ? `${count(Number(found), "resultado", "resultados")} al empezar`
        : labelOf(outcomes, outcome);
}
