import type { CalendarEntry, ContentPiece, PieceKind, WorkflowStatus } from "../api/contracts";
import { formatDate } from "../kit/format";
import type { IconName } from "../kit/icons";
import { addresses, viewAddress } from "./addresses";
import { audiences } from "./audiences";

// In the order in which a piece moves forward.
export const workflowStatuses: Record<WorkflowStatus, string> = {
    PROPOSAL: "Propuesta",
    RESEARCHING: "En investigación",
    SCRIPT: "Guion",
    READY_TO_RECORD: "Lista para grabar",
    RECORDED: "Grabada",
    EDITING: "Montando",
    REVIEW: "Revisión",
    APPROVED: "Aprobada",
    EXPORTED: "Exportada",
    ARCHIVED: "Archivada",
};

// These two are the outcome of a review and of an export.
export const statusesSetByHand: WorkflowStatus[] = (Object.keys(workflowStatuses) as WorkflowStatus[]).filter(
    (status) => status !== "APPROVED" && status !== "EXPORTED",
);

type KindEntry = { label: string; icon: IconName; medium?: "video" | "text" };

export const pieceKinds: Record<PieceKind, KindEntry> = {
    SHORT_VIDEO_VERTICAL: { label: "Vídeo corto", icon: "clapper", medium: "video" },
    LONG_VIDEO_HORIZONTAL: { label: "Vídeo largo horizontal", icon: "clapper", medium: "video" },
    SCREEN_TUTORIAL: { label: "Tutorial de pantalla", icon: "monitor", medium: "video" },
    POST_LINKEDIN: { label: "Post de LinkedIn", icon: "text", medium: "text" },
    POST_INSTAGRAM: { label: "Post de Instagram", icon: "text", medium: "text" },
    POST_X: { label: "Post de X", icon: "text", medium: "text" },
    POST_FACEBOOK: { label: "Post de Facebook", icon: "text", medium: "text" },
    THREAD: { label: "Hilo", icon: "list", medium: "text" },
    NEWSLETTER: { label: "Newsletter", icon: "send", medium: "text" },
    CAROUSEL: { label: "Carrusel", icon: "slides", medium: "text" },
    SLIDE_DECK: { label: "Diapositivas", icon: "slides" },
    RESEARCH_SUMMARY: { label: "Resumen de investigación", icon: "book", medium: "text" },
    VIDEO_CAPTION: { label: "Texto del vídeo", icon: "text", medium: "text" },
    SCRIPT: { label: "Guion", icon: "pen" },
};

export function calendarIcon({
    entry_type: type,
    kind,
}: Pick<CalendarEntry, "entry_type" | "kind">): IconName {
    if (type === "piece") return kind ? pieceKinds[kind].icon : "clapper";
    return type === "idea" ? "bulb" : "calendar";
}

type Piece = Pick<ContentPiece, "id" | "kind" | "status" | "script_id" | "session_id">;

export function pieceStatusLabel({ status, kind }: Pick<Piece, "status" | "kind">) {
    return status === "SCRIPT" && pieceKinds[kind].medium === "text" ? "Borrador" : workflowStatuses[status];
}

// Where the work on a piece goes on: an address, and what the button that leads there says.
export function whereToOpen(piece: Piece): { to: string; label: string } {
    const { id, kind, status, script_id: script, session_id: session } = piece;
    const medium = pieceKinds[kind].medium;
    if (medium === "text" && script)
        return { to: addresses.publication(id), label: "Abrir en Publicaciones" };
    if (status === "REVIEW" || status === "APPROVED")
        return { to: addresses.pieceReview(id), label: "Abrir en Revisión" };
    if (medium === "video" && session) return { to: addresses.pieceEditing(id), label: "Abrir en Montaje" };
    if (medium === "video" && script) return { to: addresses.recordScript(script), label: "Grabar en Plató" };
    if (medium !== "video" && script) return { to: addresses.script(script), label: "Abrir en Escritorio" };
    if (kind === "CAROUSEL" || kind === "SLIDE_DECK")
        return { to: viewAddress("laminas"), label: "Abrir en Láminas" };
    return { to: addresses.piece(id), label: "Ver en Archivo" };
}

// Its text hasn't begun yet.
export const isPlanned = ({ kind, status, script_id: script, session_id: session }: Piece) =>
    !script && !session && kind !== "SLIDE_DECK" && status !== "ARCHIVED";

type Named = Pick<ContentPiece, "id" | "title" | "kind" | "audience" | "created_at">;

// What tells pieces apart that have the same title and kind: for whom they are, when they were made, and at last the
// how manieth they are. Nothing for those that are alone.
export function tellTwins(pieces: Named[]): Map<string, string> {
    const notes = new Map<string, string>();
    const more: ((piece: Named, place: number) => string | null)[] = [
        ({ audience }) => audience && audiences[audience],
        ({ created_at: made }) => formatDate(made, { time: true }),
        (_, place) => `n.º ${place + 1}`,
    ];
    for (const tell of more) {
        const groups = new Map<string, Named[]>();
        for (const piece of pieces) {
            const name = `${piece.title} ${piece.kind} ${notes.get(piece.id)}`;
            groups.set(name, [...(groups.get(name) ?? []), piece]);
        }
        for (const alike of groups.values()) {
            if (alike.length === 1) continue;
            const differences = alike.map(tell);
            if (new Set(differences).size > 1)
                for (const [place, { id }] of alike.entries())
                    notes.set(id, [notes.get(id), differences[place]].filter(Boolean).join(" · "));
        }
    }
    return notes;
}

// What stands beside the titles of pieces in one list: their kind, and what else tells them apart.
export function tellApart(pieces: Named[]): Map<string, string> {
    const twins = tellTwins(pieces);
    return new Map(
        pieces.map(({ id, kind }) => [
            id,
            [pieceKinds[kind].label, twins.get(id)].filter(Boolean).join(" · "),
        ]),
    );
}

const ownTags = ["estado-previo:", "efeméride:", "clip:"];

// The tags that the user gave, without those that the program keeps for itself.
export function visibleTags(tags: string[]) {
    return tags.filter((tag) => !ownTags.some((start) => tag.startsWith(start)));
}
