import type { LibrarySearchHit } from "../api/contracts";
import { rpc } from "../api/rpc";
import { formatDate } from "../kit/format";
import type { IconName } from "../kit/icons";
import { addresses, viewAddress } from "./addresses";
import { pieceKinds, workflowStatuses } from "./pieces";
import { sessionStates } from "./recording";
import { reviewStatuses } from "./review";
import { sourceValidations } from "./sources";

type Entity = { label?: string; icon?: IconName; address?: (id: string) => string };

// The kinds of stored records that the user meets, and the address that opens one.
export const entities: Record<string, Entity> = {
    project: { label: "Proyecto", icon: "folder", address: addresses.project },
    piece: { label: "Pieza", icon: "clapper", address: addresses.piece },
    script: { label: "Guion", icon: "pen", address: addresses.script },
    session: { label: "Sesión", icon: "camera", address: addresses.recording },
    transcript: { label: "Transcripción", icon: "text" },
    source: { label: "Fuente", icon: "book", address: addresses.source },
    idea: { label: "Idea", icon: "bulb", address: addresses.idea },
    claim: { label: "Afirmación", icon: "shieldCheck", address: addresses.claim },
    deck: { label: "Láminas", icon: "slides", address: addresses.deck },
    edl: { label: "Edición", icon: "scissors" },
    export: { label: "Exportación", icon: "download" },
    line: { label: "Línea editorial" },
    series: { label: "Serie" },
};

// What a search has found, by the name that the user knows it by: the text of a thread is a thread, and no script.
export function foundAs({ entity_type: type, kind }: Pick<LibrarySearchHit, "entity_type" | "kind">): Entity {
    const isPiece = type === "piece" || (kind && pieceKinds[kind].medium === "text");
    return { ...entities[type], ...(isPiece && kind ? pieceKinds[kind] : undefined) };
}

// What stands beside the title of something found, such as "Hilo", and of two that would read the same, when each was
// changed.
export function tellFound(hit: LibrarySearchHit, all: LibrarySearchHit[]) {
    const { label } = foundAs(hit);
    const isTwin = all.some(
        (other) => other !== hit && other.title === hit.title && foundAs(other).label === label,
    );
    return [label, isTwin && hit.updated_at && formatDate(hit.updated_at, { time: true })]
        .filter(Boolean)
        .join(" · ");
}

// Where the user finds a stored record. A transcript is shown with the recording that it belongs to, at the moment at
// which something was found in it, and the text of a publication as one.
export async function addressOf(kind: string, id: string, at?: number | null): Promise<string> {
    if (kind === "script") {
        const pieces = await rpc("store.pieces", { key: "script_id", value: id });
        const publication = pieces.find((piece) => pieceKinds[piece.kind].medium === "text");
        if (publication) return addresses.publication(publication.id);
    }
    if (kind === "transcript") {
        const { session_id: session } = await rpc("store.transcript", { id });
        return typeof at === "number" ? addresses.recordingMoment(session, at) : addresses.recording(session);
    }
    return entities[kind]?.address?.(id) ?? viewAddress("archivo");
}

// For places that show the status of whatever record they are given.
const statuses: Record<string, string> = {
    DRAFT: "Borrador",
    NEW: "Nueva",
    ACCEPTED: "Aceptada",
    POSTPONED: "Pospuesta",
    DISCARDED: "Descartada",
    CONVERTED: "Con guion o publicación",
    ...Object.fromEntries(
        Object.entries({ ...sourceValidations, ...reviewStatuses }).map(([code, { label }]) => [code, label]),
    ),
    ...sessionStates,
    ...workflowStatuses,
};

const masculine = new Set(["project", "script", "deck"]);

export function statusOf(type: string, status: string) {
    const label = statuses[status] ?? status;
    return masculine.has(type) ? label.replace(/ada$/, "ado") : label;
}
