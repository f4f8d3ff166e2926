import type { PieceKind, PublicationOriginKind, WorkflowStatus } from "../api/contracts";
import type { IconName } from "../kit/icons";

export type PublicationKind = Exclude<
    PieceKind,
    "SHORT_VIDEO_VERTICAL" | "LONG_VIDEO_HORIZONTAL" | "SCREEN_TUTORIAL" | "SLIDE_DECK" | "SCRIPT"
>;

// The long one stands by itself, the short one among others of its sort.
export const publicationKinds: Record<PublicationKind, { label: string; short: string }> = {
    POST_LINKEDIN: { label: "Post de LinkedIn", short: "LinkedIn" },
    POST_INSTAGRAM: { label: "Post de Instagram", short: "Instagram" },
    POST_X: { label: "Post de X", short: "X" },
    POST_FACEBOOK: { label: "Post de Facebook", short: "Facebook" },
    THREAD: { label: "Hilo", short: "Hilo" },
    NEWSLETTER: { label: "Newsletter", short: "Newsletter" },
    CAROUSEL: { label: "Texto de carrusel", short: "Carrusel" },
    RESEARCH_SUMMARY: { label: "Resumen de investigación", short: "Resumen" },
    VIDEO_CAPTION: { label: "Texto acompañante del vídeo", short: "Texto del vídeo" },
};

export const kindOptions = Object.entries(publicationKinds).map(([value, { label }]) => ({
    value: value as PublicationKind,
    label,
}));

// One for each network, whose name on the backend is that of its post: POST_X belongs to "x".
export const posts = kindOptions
    .filter(({ value }) => value.startsWith("POST_"))
    .map(({ value, label }) => ({
        kind: value,
        label,
        network: value.slice("POST_".length).toLowerCase(),
        name: publicationKinds[value].short,
    }));

export const isPublicationKind = (kind: PieceKind): kind is PublicationKind => kind in publicationKinds;

export const publicationOrigins: Record<PublicationOriginKind, string> = {
    BLANK: "En blanco",
    SOURCE: "Desde una fuente",
    IDEA: "Desde una idea",
    SCRIPT: "Desde un guion",
    TRANSCRIPT: "Desde una transcripción",
    VARIANT: "Variante",
};

const draft = { label: "Borrador", icon: "pen" } as const;
const states: Partial<Record<WorkflowStatus, { label: string; icon: IconName }>> = {
    PROPOSAL: { label: "Propuesta", icon: "pen" },
    REVIEW: { label: "En revisión", icon: "eye" },
    APPROVED: { label: "Aprobada", icon: "checkDouble" },
    EXPORTED: { label: "Exportada", icon: "download" },
    ARCHIVED: { label: "Archivada", icon: "archive" },
};

// The archive's board has more states than a text goes through: until its review, it is a draft.
export const isDraft = (status: WorkflowStatus) => !states[status] || status === "PROPOSAL";

export const publicationStatus = (status: WorkflowStatus) => states[status] ?? draft;
