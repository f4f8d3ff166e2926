import type {
    EvidenceType,
    SourceNotice,
    SourceProvider,
    SourceValidationStatus,
    TextAvailability,
    ValidationLevel,
} from "../api/contracts";
import type { IconName } from "../kit/icons";

export const sourceProviders: Record<SourceProvider, string> = {
    PUBMED: "PubMed",
    CROSSREF: "Crossref",
    OPENALEX: "OpenAlex",
    ORCID: "ORCID",
    MANUAL: "Manual",
};

export const sourceNotices: Record<SourceNotice, string> = {
    RETRACTED: "Retractado",
    EXPRESSION_OF_CONCERN: "Expresión de preocupación",
    CORRECTED: "Corregido",
    PREPRINT: "Preprint",
    HAS_PUBLISHED_VERSION: "Tiene versión publicada",
    WITHDRAWN: "Retirado",
};

// Nothing may rely on such a source any more.
export const isBlocking = (notice: SourceNotice) => notice === "RETRACTED" || notice === "WITHDRAWN";

type Validation = { label: string; icon: IconName; help: string; isBad?: boolean };

export const sourceValidations: Record<SourceValidationStatus, Validation> = {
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

export const textAvailabilities: Record<TextAvailability, string> = {
    METADATA_ONLY: "Solo metadatos",
    ABSTRACT: "Solo título y resumen",
    FULL_TEXT: "Texto completo aportado",
};

export const validationLevels: Record<ValidationLevel, string> = {
    NONE: "Sin comprobar",
    EXISTENCE_METADATA: "Existencia y metadatos",
    TITLE_ABSTRACT: "Título y resumen (no es texto completo)",
    FULL_TEXT: "Texto completo",
    HUMAN_EDITORIAL: "Revisión editorial humana",
};

export const evidenceTypes: Record<EvidenceType, string> = {
    GUIDELINE: "Guía",
    SYSTEMATIC_REVIEW: "Revisión sistemática",
    META_ANALYSIS: "Metaanálisis",
    RANDOMIZED_TRIAL: "Ensayo aleatorizado",
    OBSERVATIONAL: "Observacional",
    CASE_REPORT: "Caso clínico",
    NARRATIVE_REVIEW: "Revisión narrativa",
    PREPRINT: "Preprint",
    EDITORIAL: "Editorial",
    OTHER: "Otro",
    UNKNOWN: "Diseño no identificado",
};
