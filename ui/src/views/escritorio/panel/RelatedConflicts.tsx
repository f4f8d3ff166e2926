import { useMethod } from "../../../hooks/useMethod";
import { Notice } from "../../../kit/Notice";
import { Section } from "../../../kit/Section";
import { useDesk } from "../desk";

// What the author has declared of an entity, product or topic that the script names.
export function RelatedConflicts() {
    const { script } = useDesk();
    const found = useMethod(
        "editorial.conflicts_match",
        { script_id: script.id },
        { changes: ["conflict", "script"] },
    );
    if (!found.data?.matches.length) return null;
    const { matches, sponsorship_notice: sponsorship } = found.data;
    return (
        <Section title="Conflictos de intereses relacionados">
            {matches.map(({ conflict, matched_terms: terms, in_period: isCurrent }) => (
                <Notice
                    key={conflict.id}
                    role="none"
                    tone={isCurrent ? "warn" : "info"}
                    title={`${conflict.entity} · ${conflict.relationship}`}
                    body={`Coincide por: ${terms.join(", ")}. ${
                        isCurrent
                            ? `Declaración para la pieza: «${conflict.statement}»`
                            : "Fuera del periodo declarado: valora si sigue siendo relevante."
                    }`}
                />
            ))}
            {sponsorship && (
                <Notice role="none" tone="block" title="Posible contenido patrocinado" body={sponsorship} />
            )}
        </Section>
    );
}
