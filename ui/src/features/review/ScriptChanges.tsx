import { Link } from "react-router";
import { rpc } from "../../api/rpc";
import { queries } from "../../hooks/queries";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { Notice } from "../../kit/Notice";
import { addresses } from "../../labels/addresses";

// What was corrected in the script after a text was made from it. The text is its own, and so is its signature: whether it
// changes too, its author decides.
export function ScriptChanges({ piece }: { piece: string }) {
    const args = { piece_id: piece };
    const changes = useMethod("editorial.publication_script_changes", args, { changes: ["script", "piece"] });
    const accept = useAction(async () => {
        const next = await rpc("editorial.publication_script_accept", args);
        queries.setQueryData(["editorial.publication_script_changes", args], next);
    });
    const { script_id: script, script_title: title, sentences } = changes.data ?? {};
    if (!script || !sentences?.length) return null;
    return (
        <Notice
            tone="warn"
            role="status"
            title={
                sentences.length === 1
                    ? "El guion ya no dice una frase de este texto"
                    : `El guion ya no dice ${sentences.length} frases de este texto`
            }
            body={
                <ul className="vm-stack">
                    {sentences.map(({ here, there }) => (
                        <li key={here}>
                            <p>Aquí: «{here}»</p>
                            <p>{there ? `En el guion: «${there}»` : "En el guion ya no está."}</p>
                        </li>
                    ))}
                </ul>
            }
            action={
                <span className="vm-row">
                    <Link to={addresses.script(script)}>Abrir «{title}»</Link>
                    <Button size="sm" busy={accept.busy} onClick={() => accept.run()}>
                        Dejarlo como está
                    </Button>
                </span>
            }
        />
    );
}
