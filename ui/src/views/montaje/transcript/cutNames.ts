import type { CutReason, CutSuggestion } from "../../../api/contracts";

export const cutReasons: Record<CutReason, { one: string; several: string }> = {
    SILENCE: { one: "silencio", several: "silencios" },
    FILLER: { one: "muletilla", several: "muletillas" },
    REPETITION: { one: "repetición", several: "repeticiones" },
    BAD_TAKE: { one: "toma mala", several: "tomas malas" },
    OFF_TOPIC: { one: "desvío del tema", several: "desvíos del tema" },
    MANUAL: { one: "corte a mano", several: "cortes a mano" },
};

// What one click may take: the rest stays underlined, for whoever reads it.
export const areSure = (cuts: CutSuggestion[], reason: CutReason) =>
    cuts.filter((cut) => cut.reason === reason && !cut.accepted && cut.confidence >= 0.5);
