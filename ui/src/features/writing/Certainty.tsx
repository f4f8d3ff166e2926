import type { ComparedSentences, VariantCheck } from "../../api/contracts";
import { Notice } from "../../kit/Notice";
import "./writing.css";

function SideBySide({ original, variant }: ComparedSentences) {
    return (
        <dl className="vm-side-by-side">
            <div>
                <dt>Original</dt>
                <dd>{original}</dd>
            </div>
            <div>
                <dt>Adaptación</dt>
                <dd>{variant || "No tiene ninguna frase parecida."}</dd>
            </div>
        </dl>
    );
}

// Whether a text that was rewritten says the same with the same certainty.
export function Certainty({ warnings }: VariantCheck) {
    if (warnings.length === 0)
        return (
            <Notice
                tone="ok"
                title="Conserva cifras, cautelas y condiciones"
                body="La comprobación automática no detecta cambios de certeza. Revísalo igualmente: es una ayuda, no una garantía."
            />
        );
    return warnings.map(({ message, items, blocking, sentences }) => (
        <Notice
            key={message}
            tone={blocking ? "block" : "warn"}
            title={message}
            body={
                <>
                    {items.filter((item) => !sentences.some(({ original }) => original === item)).join(" · ")}
                    {sentences.map((compared) => (
                        <SideBySide key={compared.original + compared.variant} {...compared} />
                    ))}
                </>
            }
        />
    ));
}
