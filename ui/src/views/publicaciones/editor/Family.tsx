import type { rpc } from "../../../api/rpc";
import { useMethod } from "../../../hooks/useMethod";
import { Icon } from "../../../kit/Icon";
import { tooltip } from "../../../kit/Tooltip";
import { audiences } from "../../../labels/audiences";
import { isPublicationKind, publicationKinds } from "../../../labels/publications";
import { useDesk } from "./desk";

export function useFamily(id: string) {
    return useMethod("editorial.publication_family", { piece_id: id }, { changes: ["piece", "script"] });
}

type Member = Awaited<ReturnType<typeof rpc<"editorial.publication_family">>>[number];

function nameOf({ is_original: isOriginal, axis, audience, kind, kind_label: label }: Member) {
    if (isOriginal) return "Original";
    if (axis === "AUDIENCE" && audience) return audiences[audience];
    return isPublicationKind(kind) ? publicationKinds[kind].short : label;
}

// The original with its variants, each with whether it still says the same.
export function Family() {
    const { draft, onOpen } = useDesk();
    const { id } = draft.stored.piece;
    const { data: family, error } = useFamily(id);
    if (!family || family.length < 2) return null;
    return (
        <nav className="pub-family" aria-label="Original y variantes">
            {family.map((member) => {
                const { check } = member;
                const state =
                    check && !error && (check.preserved ? "conserva la certeza" : "cambia cifras o certeza");
                const help = `${member.title}${state ? `: ${state} respecto a la original` : ""}`;
                return (
                    <button
                        key={member.piece_id}
                        type="button"
                        aria-current={member.piece_id === id || undefined}
                        aria-description={help}
                        {...tooltip(help)}
                        onClick={() => member.piece_id !== id && onOpen(member.piece_id)}
                    >
                        {check && !error && <Icon name={check.preserved ? "check" : "octagon"} size={12} />}
                        {nameOf(member)}
                    </button>
                );
            })}
        </nav>
    );
}
