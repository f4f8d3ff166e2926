import type { CommentKind, QuestionPersona, QuestionSupport } from "../api/contracts";
import { aiTiers } from "./ai";
import { labelOf } from "./codes";

// Who has made a proposal: the program's rules, the author or a model.
export function originOf(origin: string) {
    if (origin === "template") return "Plantilla local";
    return origin === "user" ? "Tuyo" : `Propuesta de la IA (${labelOf(aiTiers, origin)})`;
}

export const personas: Record<QuestionPersona, string> = {
    PATIENT: "Paciente",
    CRITIC: "Crítico",
    COLLEAGUE: "Colega",
    JOURNALIST: "Periodista",
    SCIENTIFIC_COMMITTEE: "Comité científico",
};

export const supports: Record<QuestionSupport, string> = {
    BACKED: "Respaldada por una fuente",
    CITED: "Con una fuente enlazada",
    HYPOTHETICAL: "Hipotética",
    UNSUPPORTED: "Sin fuente enlazada",
};

export const commentKinds: Record<CommentKind, string> = {
    PERSONAL_MEDICAL_QUESTION: "Consulta personal",
    GENERAL_QUESTION: "Pregunta general",
    DISAGREEMENT: "Desacuerdo",
    MISINFORMATION: "Posible desinformación",
    THANKS: "Agradecimiento",
    HOSTILE: "Hostil",
    OTHER: "Otro",
};
