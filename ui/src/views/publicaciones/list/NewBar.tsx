import type { ReactNode } from "react";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { tooltip } from "../../../kit/Tooltip";
import { plainText } from "../../../kit/text";
import { type PublicationKind, posts, publicationKinds } from "../../../labels/publications";

const groups: { name: string; kinds: PublicationKind[] }[] = [
    { name: "Post", kinds: posts.map(({ kind }) => kind) },
    { name: "Secuencia", kinds: ["THREAD", "CAROUSEL"] },
    { name: "Texto largo", kinds: ["NEWSLETTER", "RESEARCH_SUMMARY"] },
    { name: "Vídeo", kinds: ["VIDEO_CAPTION"] },
];

type Props = { busy: boolean; onCreate: (kind: PublicationKind) => void; children: ReactNode };

// The nine kinds to begin with.
export function NewBar({ busy, onCreate, children }: Props) {
    const kinds = useMethod("editorial.publication_kinds", {}, { changes: [] });
    function help(kind: PublicationKind) {
        const known = kinds.data?.find((other) => other.kind === kind);
        if (!known) return publicationKinds[kind].label;
        const { max_chars: whole, unit_max_chars: each } = known.rules;
        const limit = whole
            ? ` Hasta ${whole} caracteres.`
            : each
              ? ` Hasta ${each} caracteres por unidad.`
              : "";
        return `${known.description || known.label}${limit}`;
    }
    // What it is called must have what it shows.
    function nameOf(kind: PublicationKind) {
        const { label, short } = publicationKinds[kind];
        return plainText(label).includes(plainText(short)) ? label : short;
    }
    return (
        <section className="pub-new" aria-label="Nueva publicación">
            {groups.map(({ name, kinds: offered }) => (
                <fieldset key={name}>
                    <legend>{name}</legend>
                    {offered.map((kind) => (
                        <Button
                            key={kind}
                            size="sm"
                            disabled={busy}
                            aria-label={`Nueva publicación: ${nameOf(kind)}`}
                            {...tooltip(help(kind))}
                            onClick={() => onCreate(kind)}
                        >
                            {publicationKinds[kind].short}
                        </Button>
                    ))}
                </fieldset>
            ))}
            {children}
        </section>
    );
}
