import type {
    FocusAreaKind,
    MeshStatus,
    ProviderOutcome,
    StrategyOrigin,
    StrategyPurpose,
} from "../api/contracts";
import type { BadgeTone } from "../kit/Badge";

export const areaKinds: Record<FocusAreaKind, string> = {
    SPECIALTY: "Especialidad",
    TOPIC: "Tema",
};

export const meshStatuses: Record<MeshStatus, { label: string; help: string; tone: BadgeTone }> = {
    CONFIRMED: {
        label: "MeSH confirmado",
        help: "Descriptores devueltos por la NLM y confirmados por ti.",
        tone: "ok",
    },
    PENDING: {
        label: "MeSH pendiente",
        help: "Aún no has elegido descriptores de la NLM. Mientras tanto se busca solo por palabras clave.",
        tone: "warn",
    },
    KEYWORDS_ONLY: {
        label: "Solo palabras clave",
        help: "Viste los descriptores de la NLM y preferiste no usar ninguno.",
        tone: "outline",
    },
};

export const strategyPurposes: Record<StrategyPurpose, string> = {
    ARTICLES: "Artículos",
    GUIDELINES: "Guías y consensos",
};

export const strategyOrigins: Record<StrategyOrigin, string> = {
    RULES: "Generada por reglas",
    USER_EDITED: "Editada por ti",
    AI_PROPOSED: "Propuesta por IA, aceptada por ti",
};

// How a search at a bibliographic service ended.
export const providerOutcomes: Record<ProviderOutcome, string> = {
    OK: "Correcta",
    OFFLINE: "Sin conexión",
    RATE_LIMITED: "Cuota agotada",
    ERROR: "Error del proveedor",
};
