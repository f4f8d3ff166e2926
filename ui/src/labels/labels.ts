import type {
    AiProviderKind,
    AiTask,
    Audience,
    FindingResolution,
    IdeaOrigin,
    IdeaStatus,
    JobState,
    PrivacyCategory,
    PrivacySeverity,
    SessionState,
    SourceNotice,
} from "../api/contracts";

// What the interface shows for the codes of the backend's records. A code that a table lacks is shown as it is.
export function labelOf(table: Readonly<Record<string, string>>, code: string) {
    return table[code] ?? code;
}

export const optionsOf = <Code extends string>(table: Readonly<Record<Code, string>>) =>
    (Object.entries(table) as [Code, string][]).map(([value, label]) => ({ value, label }));

export const audiences: Record<Audience, string> = {
    GENERAL_PUBLIC: "Público general",
    PATIENTS: "Pacientes",
    RESIDENTS: "Residentes (MIR)",
    SPECIALISTS: "Especialistas",
    RESEARCHERS: "Investigadores",
    PRESS: "Prensa",
    CONGRESS: "Congreso",
};

export const ideaOrigins: Record<IdeaOrigin, string> = {
    OWN_PUBLICATION: "Publicación propia",
    PUBMED_QUERY: "PubMed",
    OPENALEX: "OpenAlex",
    CROSSREF: "Crossref",
    GUIDELINE: "Guía",
    HEALTH_DAY: "Efeméride sanitaria",
    AUDIENCE_QUESTION: "Duda de la audiencia",
    VERIFIED_MISINFORMATION: "Desinformación contrastada",
    MANUAL: "Idea propia",
    REUSED_TALK: "Charla reutilizada",
};

// As the names of groups of ideas.
export const ideaGroups: Record<IdeaStatus, string> = {
    NEW: "Nuevas",
    ACCEPTED: "Aceptadas",
    POSTPONED: "Pospuestas",
    DISCARDED: "Descartadas",
    CONVERTED: "Con guion",
};

export const sourceNotices: Record<SourceNotice, string> = {
    RETRACTED: "Retractado",
    EXPRESSION_OF_CONCERN: "Expresión de preocupación",
    CORRECTED: "Corregido",
    PREPRINT: "Preprint",
    HAS_PUBLISHED_VERSION: "Tiene versión publicada",
    WITHDRAWN: "Retirado",
};

export const sessionStates: Record<SessionState, string> = {
    IDLE: "Sin iniciar",
    PREFLIGHT: "Preparando",
    READY: "Lista para grabar",
    RECORDING: "Grabando",
    PAUSED: "En pausa",
    FINALIZING: "Finalizando",
    RECOVERABLE: "Recuperable",
    READY_TO_EDIT: "Lista para montar",
    FAILED: "Con error",
};

export const jobStates: Record<JobState, string> = {
    QUEUED: "En cola",
    RUNNING: "En curso",
    SUCCEEDED: "Terminado",
    FAILED: "Con error",
    CANCELLED: "Cancelado",
    INTERRUPTED: "Interrumpido",
};

export const aiTasks: Record<AiTask, string> = {
    SCRIPT_DRAFT: "Borradores de guion",
    HOOK_ALTERNATIVES: "Ganchos alternativos",
    REWRITE: "Reescritura y tono",
    PLATFORM_ADAPTATION: "Adaptación por plataforma",
    CLIP_PROPOSAL: "Propuestas de clip",
    CLAIM_EXTRACTION: "Extracción de afirmaciones",
    CLAIM_CHECK: "Contraste de afirmaciones",
    HARD_QUESTIONS: "Preguntas difíciles",
    COMMENT_REPLY: "Respuestas a comentarios",
    TOPIC_ANALYSIS: "Análisis de temas",
    SUMMARY: "Resúmenes",
    EDIT_ASSISTANT: "Asistente de montaje",
};

export const aiProviderKinds: Record<AiProviderKind, string> = {
    ANTHROPIC: "Claude (Anthropic)",
    MISTRAL: "Mistral",
    OPENAI_COMPATIBLE: "API compatible con OpenAI",
};

// What Vellamor Cloud calls its models.
export const aiTiers = {
    fast: "Rápido",
    balanced: "Equilibrado",
    best: "Máxima calidad",
};

export const privacySeverities: Record<PrivacySeverity, string> = {
    CRITICAL: "Crítico",
    MEDIUM: "Aviso",
    LOW: "Informativo",
};

export const privacyCategories: Record<PrivacyCategory, string> = {
    NIF_NIE: "DNI / NIE",
    PHONE: "Teléfono",
    EMAIL: "Correo electrónico",
    ADDRESS: "Dirección",
    PERSON_NAME: "Nombre de persona",
    AGE_OR_DATE: "Fecha o edad",
    MEDICAL_RECORD_NUMBER: "Número de historia clínica",
    HOSPITAL_ID: "Identificador hospitalario",
    HEALTH_CARD_NUMBER: "Tarjeta sanitaria",
    COMBINATION: "Combinación identificativa",
    OTHER: "Otro dato personal",
};

export const findingResolutions: Record<FindingResolution, string> = {
    PENDING: "Pendiente",
    DISMISSED_FALSE_POSITIVE: "No es un dato personal",
    REDACTED: "Redactado",
    ACCEPTED_RISK: "Riesgo asumido",
};

export const findingDetectors = {
    regex: "patrón",
    heuristic: "heurística de contexto",
    ocr: "OCR local",
    "ner-local": "modelo local",
};
