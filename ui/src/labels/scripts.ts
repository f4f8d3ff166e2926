import type { ScriptBlockKind, ScriptStatus } from "../api/contracts";
import { plainText } from "../kit/text";

export const scriptBlocks: Record<ScriptBlockKind, { label: string; guidance: string }> = {
    HOOK: { label: "Gancho", guidance: "Una sola idea, clara, que anuncie de qué va. Sin promesas." },
    CONTEXT: { label: "Contexto", guidance: "Por qué importa ahora y a quién afecta." },
    THESIS: { label: "Tesis", guidance: "La afirmación principal. Enlaza la fuente que la respalda." },
    EXPLANATION: { label: "Explicación", guidance: "Cómo lo sabemos: población, comparación, magnitud." },
    EVIDENCE_LIMITS: {
        label: "Límites",
        guidance: "Qué no se sabe, a quién no aplica, qué tipo de estudio es.",
    },
    CLOSING: { label: "Cierre", guidance: "La idea que debe quedar, con la misma cautela que la tesis." },
    CALL_TO_ACTION: {
        label: "Llamada a la acción",
        guidance: "Qué puede hacer la audiencia: consultar, leer la fuente.",
    },
    NOTE: { label: "Nota", guidance: "Nota para improvisar. No se lee en el teleprompter." },
    FREE: { label: "Texto", guidance: "Escribe aquí." },
};

export const scriptStatuses: Record<ScriptStatus, string> = {
    DRAFT: "Borrador",
    APPROVED: "Aprobado",
    ARCHIVED: "Archivado",
};

const PARTS =
    "apertura|asunto|cierre|conclusion|contexto|desarrollo|despedida|entradilla|evidencia|explicacion|gancho|hilo|introduccion|lamina 1 · portada|laminas|limites|limites y matices|llamada a la accion|mensaje para casa|paso a paso|portada|post|preencabezado|pregunta|presentacion|que dice la evidencia|resumen|tesis|texto|toma unica";
const NUMBERED = String.raw`(escena|tramo|elemento|lamina|seccion|apartado|parte)(?!\S)\P{L}*`;
const GIVEN = new RegExp(`^(${PARTS}|${NUMBERED}|)$`, "u");

// Whether a scene's title says something to readers: "Cierre" and "Escena 2" come from the program. The backend
// tells them apart in the same way (src/domain/script_text.h, whose scene_titles.json holds both to it).
export const isOwnTitle = (title: string) => !GIVEN.test(plainText(title).trim());
