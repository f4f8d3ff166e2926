import type { PublicationListItem } from "../../../api/contracts";
import { plainText } from "../../../kit/text";
import { isDraft, posts } from "../../../labels/publications";

export type Filters = { search: string; status: string; kind: string; platform: string; line: string };

export const noFilters: Filters = { search: "", status: "ACTIVE", kind: "", platform: "", line: "" };

export const statusOptions = [
    { value: "ACTIVE", label: "Todas las activas" },
    { value: "SCRIPT", label: "Borradores" },
    { value: "REVIEW", label: "En revisión" },
    { value: "APPROVED", label: "Aprobadas" },
    { value: "EXPORTED", label: "Exportadas" },
    { value: "ARCHIVED", label: "Archivadas" },
];

export const platformOptions = [
    { value: "", label: "Todas las plataformas" },
    ...posts.map(({ network, name }) => ({ value: network, label: name })),
    { value: "newsletter", label: "Newsletter" },
    { value: "video_caption", label: "Vídeo" },
    { value: "document", label: "Documento" },
];

function hasStatus({ piece: { status } }: PublicationListItem, wanted: string) {
    if (wanted === "ACTIVE") return status !== "ARCHIVED";
    return wanted === "SCRIPT" ? isDraft(status) : status === wanted;
}

// Those in whose text the search was found elsewhere than at its beginning are named.
export function filtered(
    items: PublicationListItem[],
    { search, status, kind, platform, line }: Filters,
    found: ReadonlySet<string>,
) {
    const wanted = plainText(search.trim());
    return items.filter(
        (item) =>
            hasStatus(item, status) &&
            (!kind || item.piece.kind === kind) &&
            (!platform || item.platform.replace("x_thread", "x") === platform) &&
            (!line || (line === "NONE" ? !item.line_id : item.line_id === line)) &&
            (!wanted ||
                plainText(`${item.piece.title} ${item.excerpt}`).includes(wanted) ||
                found.has(item.piece.id)),
    );
}
