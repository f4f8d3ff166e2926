import type { Claim } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { oneStop } from "../../kit/listStops";
import type { ClaimScope } from "./claims";

type Props = { scope: ClaimScope; onIncluded: (claims: Claim[]) => void };

// Sentences of the text that are in no claim since somebody has said so.
export function Excluded({ scope, onIncluded }: Props) {
    const excluded = useMethod("evidence.excluded_sentences", scope, {
        changes: ["claim", "script", "piece", "transcript", "edl", "deck", "deck_link"],
    });
    const include = useAction(async (text: string) => {
        onIncluded(await rpc("evidence.sentence_include", { ...scope, text }));
        await excluded.refetch();
    });
    if (!excluded.data?.length) return null;
    return (
        <section className="vm-stack" aria-labelledby="frases-excluidas">
            <h3 id="frases-excluidas">Frases excluidas de la revisión</h3>
            <ul ref={oneStop} className="vm-stack">
                {excluded.data.map((text) => (
                    <li key={text} className="vm-row">
                        <span>«{text}»</span>
                        <Button
                            size="sm"
                            icon="undo"
                            busy={include.busy}
                            aria-label={`Volver a revisar «${text}»`}
                            onClick={() => include.run(text)}
                        >
                            Volver a revisar
                        </Button>
                    </li>
                ))}
            </ul>
        </section>
    );
}
