import type { SourceNotice, SourceProvider, SourceRecord, SourceValidationStatus } from "../../api/contracts";
import { Badge } from "../../kit/Badge";
import type { IconName } from "../../kit/icons";
import { tooltip } from "../../kit/Tooltip";
import { sourceNotices } from "../../labels/sources";
import { shortReference } from "./references";
import "./sources.css";

const providers: Record<SourceProvider, string> = {
    PUBMED: "PubMed",
    CROSSREF: "Crossref",
    OPENALEX: "OpenAlex",
    ORCID: "ORCID",
    MANUAL: "Manual",
};

const availabilities = {
    METADATA_ONLY: "Solo metadatos",
    ABSTRACT: "Solo título y resumen",
    FULL_TEXT: "Texto completo aportado",
};

type Validation = { label: string; icon: IconName; help: string; isBad?: boolean };

const validations: Record<SourceValidationStatus, Validation> = {
    VALIDATED: {
        label: "Existe en el proveedor",
        icon: "check",
        help: "El identificador existe y los metadatos proceden de un proveedor oficial.",
    },
    PENDING: {
        label: "Sin comprobar",
        icon: "circle",
        help: "Referencia manual que no se ha podido contrastar con un proveedor.",
    },
    NOT_FOUND: {
        label: "No existe",
        icon: "octagon",
        help: "Ningún proveedor oficial conoce este identificador.",
        isBad: true,
    },
    MISMATCH: {
        label: "El identificador no coincide",
        icon: "octagon",
        help: "El identificador existe, pero corresponde a otro artículo.",
        isBad: true,
    },
    UNREACHABLE: {
        label: "No se pudo comprobar",
        icon: "wifiOff",
        help: "No hubo conexión con el proveedor. No equivale a validada.",
    },
};

const isBlocking = (notice: SourceNotice) => notice === "RETRACTED" || notice === "WITHDRAWN";

// What one has to know of a source before relying on it.
export function SourceCard({ source }: { source: SourceRecord }) {
    const { label, icon, help, isBad } = validations[source.validation_status];
    const known = [source.provider, ...source.confirmed_by].map((provider) => providers[provider]);
    return (
        <div className="source-card">
            <p className="source-card__title">{source.title || "(sin título)"}</p>
            <p className="muted">{shortReference(source) || "Sin autores ni revista declarados"}</p>
            <div className="source-card__state">
                <span aria-description={help} {...tooltip(help)}>
                    <Badge tone={isBad ? "danger" : "outline"} icon={icon}>
                        {label}
                    </Badge>
                </span>
                {source.notices.map((notice) => (
                    <Badge
                        key={notice}
                        tone={isBlocking(notice) ? "danger" : "warn"}
                        icon={isBlocking(notice) ? "octagon" : "triangle"}
                    >
                        {sourceNotices[notice]}
                    </Badge>
                ))}
                <span>{[...new Set(known)].join(" · ")}</span>
                <span>{availabilities[source.text_availability]}</span>
            </div>
        </div>
    );
}
