import type { ClaimKind, ClaimStructure, EvidenceRelation, SpanLocation } from "../api/contracts";

export const claimKinds: Record<ClaimKind, string> = {
    FACTUAL: "Hecho",
    INTERPRETATION: "Interpretación",
    OPINION: "Opinión",
    RECOMMENDATION: "Recomendación",
};

// How a source bears on a claim.
export const evidenceRelations: Record<EvidenceRelation, string> = {
    SUPPORTS: "Respalda",
    PARTIALLY_SUPPORTS: "Respalda parcialmente",
    CONTRADICTS: "Contradice",
    CONTEXT: "Contexto",
};

// Where in its source a passage stands.
export const spanLocations: Record<SpanLocation, string> = {
    TITLE: "título",
    ABSTRACT: "resumen",
    FULL_TEXT: "texto completo",
};

// What is read out of a claim's sentence.
export const claimParts: Partial<Record<keyof ClaimStructure, string>> = {
    population: "Población",
    comparator: "Comparador",
    absolute_effect: "Efecto absoluto",
    relative_effect: "Efecto relativo",
    timeframe: "Plazo",
    uncertainty: "Incertidumbre",
};
