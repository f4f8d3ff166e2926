import type { VariantCheck } from "../../api/contracts";
import { Notice } from "../../kit/Notice";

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
    return warnings.map(({ message, items, blocking }) => (
        <Notice key={message} tone={blocking ? "block" : "warn"} title={message} body={items.join(" · ")} />
    ));
}
