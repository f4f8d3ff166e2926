import type { IdeaOrigin, IdeaStatus } from "../api/contracts";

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
    CONVERTED: "Con guion o publicación",
};
