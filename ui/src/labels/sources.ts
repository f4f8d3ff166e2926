import type {
    EvidenceType,
    SourceNotice,
    SourceProvider,
    SourceRecord,
    SourceValidationStatus,
    TextAvailability,
    ValidationLevel,
} from "../api/contracts";
import { formatDate } from "../kit/format";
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
        help: "El identificador existe y los datos proceden de un proveedor oficial.",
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

// A service has answered for it, whatever it said.
const wasChecked = (status: SourceValidationStatus) => status !== "PENDING" && status !== "UNREACHABLE";

// What nobody was asked about, or not everybody who may know of a retraction, was not checked.
export function checkedOn({
    validation_status: status,
    last_checked_at: at,
}: Pick<SourceRecord, "validation_status" | "last_checked_at">) {
    if (!wasChecked(status)) return "Sin comprobar";
    return at ? `Comprobada el ${formatDate(at)}` : "No se sabe si está retractada";
}

// Those of which nobody knows what they would have said of a retraction.
export function silenceOf(services: SourceProvider[]) {
    const names = new Intl.ListFormat("es").format(services.map((service) => sourceProviders[service]));
    return `No ${services.length === 1 ? "ha" : "han"} respondido ${names}`;
}

export const textAvailabilities: Record<TextAvailability, string> = {
    METADATA_ONLY: "Sin resumen",
    ABSTRACT: "Solo título y resumen",
    FULL_TEXT: "Con texto aportado por ti",
};

export const validationLevels: Record<ValidationLevel, string> = {
    NONE: "Sin comprobar",
    EXISTENCE_METADATA: "Que existe y los datos de su ficha",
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

// As PubMed and OpenAlex call them. What isn't here says nothing of how far a work can be trusted.
const publicationTypes: Record<string, string> = {
    "Case Reports": "Casos clínicos",
    "Clinical Study": "Estudio clínico",
    "Clinical Trial": "Ensayo clínico",
    "Clinical Trial Protocol": "Protocolo de un ensayo clínico",
    "Clinical Trial, Phase I": "Ensayo clínico de fase I",
    "Clinical Trial, Phase II": "Ensayo clínico de fase II",
    "Clinical Trial, Phase III": "Ensayo clínico de fase III",
    "Clinical Trial, Phase IV": "Ensayo clínico de fase IV",
    "Comparative Study": "Estudio comparativo",
    "Consensus Development Conference": "Conferencia de consenso",
    "Consensus Statement": "Documento de consenso",
    "Controlled Clinical Trial": "Ensayo clínico controlado",
    "Equivalence Trial": "Ensayo de equivalencia",
    "Evaluation Study": "Estudio de evaluación",
    "Meta-Analysis": "Metaanálisis",
    "Multicenter Study": "Estudio multicéntrico",
    "Network Meta-Analysis": "Metaanálisis en red",
    "Observational Study": "Estudio observacional",
    "Practice Guideline": "Guía de práctica clínica",
    "Pragmatic Clinical Trial": "Ensayo clínico pragmático",
    "Randomized Controlled Trial": "Ensayo clínico aleatorizado",
    "Scoping Review": "Revisión exploratoria",
    "Systematic Review": "Revisión sistemática",
    "Twin Study": "Estudio de gemelos",
    "Validation Study": "Estudio de validación",
    Comment: "Comentario",
    Dataset: "Conjunto de datos",
    Editorial: "Editorial",
    Guideline: "Guía",
    Letter: "Carta",
    Preprint: "Preprint",
    Review: "Revisión",
};
const typesByName = new Map(
    Object.entries(publicationTypes).map(([name, label]) => [name.toLowerCase(), label]),
);

export const publicationTypesOf = ({ publication_types: types }: { publication_types: string[] }) =>
    types.flatMap((type) => typesByName.get(type.toLowerCase()) ?? []);
