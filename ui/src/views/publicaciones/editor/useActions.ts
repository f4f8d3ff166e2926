import type { PieceKind, PublicationVariantArgs, WorkflowStatus } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { copyLater } from "../../../features/files/copy";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import type { OpenPublication } from "./usePublication";

const done: Partial<Record<WorkflowStatus, string>> = {
    REVIEW: "Publicación enviada a revisión",
    APPROVED: "Publicación aprobada",
    ARCHIVED: "Publicación archivada",
};

// What happens to a publication as a whole. All of it waits until what was typed is stored.
export function useActions(id: string, { document, replace }: OpenPublication, onOpen: (id: string) => void) {
    const setStatus = useAction(async (next: WorkflowStatus) => {
        await replace("Cambiar el estado", () =>
            rpc("editorial.publication_set_status", { piece_id: id, status: next }),
        );
        notify.ok(done[next] ?? "Publicación devuelta a borrador");
    });

    // It takes no changes: what was typed while somebody archived it is stored afterwards.
    const unarchive = useAction(async () => {
        await rpc("editorial.publication_unarchive", { piece_id: id });
        await document.refetch();
        await document.flush();
        notify.ok("Publicación restaurada");
    });

    const copy = useAction(async () => {
        let label = "Texto";
        let replies = 0;
        const text = document
            .flush()
            .then(() => rpc("editorial.publication_export", { piece_id: id, format: "TEXT" }))
            .then((composed) => {
                if (composed.draft) label = "Borrador";
                replies = composed.replies.length;
                return composed.publishable;
            });
        if (await copyLater(text))
            notify.ok(
                `${label} copiado al portapapeles`,
                replies > 0 ? "Las referencias van en una respuesta, que se copia aparte." : undefined,
            );
    });

    // The references of a post that has no room for them. Where one answer is too short, they take several.
    const copyReply = useAction(async (index: number) => {
        const text = document
            .flush()
            .then(() => rpc("editorial.publication_export", { piece_id: id, format: "TEXT" }))
            .then(({ replies }) => replies[index] ?? "");
        if (await copyLater(text)) notify.ok("Respuesta con las referencias copiada al portapapeles");
    });

    const setKind = useAction((kind: PieceKind) =>
        replace("Cambiar de red", () => rpc("editorial.publication_set_kind", { piece_id: id, kind })),
    );

    const vary = useAction(async (how: Omit<PublicationVariantArgs, "piece_id">) => {
        await document.flush();
        const variant = await rpc("editorial.publication_variant_create", { ...how, piece_id: id });
        notify.ok(
            how.units ? "Variante creada con la propuesta" : "Variante creada",
            "Queda enlazada a la original y se comprueba contra ella.",
        );
        onOpen(variant.piece.id);
    });

    return { setStatus, unarchive, copy, copyReply, setKind, vary };
}

export type PublicationActions = ReturnType<typeof useActions>;
