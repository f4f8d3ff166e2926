import type { AiProviderKind, AiTask } from "../api/contracts";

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

// Claims are found by rules on this computer, so that nobody needs to choose a service for them.
export const isUsedTask = (task: AiTask) => task !== "CLAIM_EXTRACTION";

export const aiProviderKinds: Record<AiProviderKind, string> = {
    ANTHROPIC: "Claude (Anthropic)",
    MISTRAL: "Mistral",
    OPENAI_COMPATIBLE: "Otro servicio compatible con OpenAI",
};

// What Vellamor Cloud calls its models.
export const aiTiers = {
    fast: "Rápido",
    balanced: "Equilibrado",
    best: "Máxima calidad",
};
