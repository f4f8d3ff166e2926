import { Link } from "react-router";
import { Button } from "../../../kit/Button";
import { addresses } from "../../../labels/addresses";
import { engineOf, isOffered, useDesk } from "./desk";
import { useInstruction } from "./useAiHelp";

// Asks an AI for a draft, or says why there is none. Its place is kept, so that the text below never moves.
export function AiBar() {
    const { ai, draft } = useDesk();
    const { status } = ai;
    const [instruction, setInstruction] = useInstruction(draft.stored.piece.id);
    const engine = engineOf(status);
    const ask = () => void ai.ask({ kind: "DRAFT" });
    const waiting = ai.isWaiting && <Button onClick={ai.show}>Ver la propuesta</Button>;
    if (!status) return <div className="pub-ai" />;
    if (!isOffered(status, "DRAFT"))
        return (
            <p className="pub-ai muted">
                <span>
                    {status.offline
                        ? "Modo sin conexión: trabajas con plantillas y reglas."
                        : "Vellamor Cloud no está conectado: trabajas con plantillas y reglas."}{" "}
                    Límites, legibilidad, variantes y revisión siguen completos.{" "}
                    {!status.offline && <Link to={addresses.settings("cloud")}>Conectar en Ajustes</Link>}
                </span>
                {waiting}
            </p>
        );
    return (
        <div className="pub-ai">
            <input
                type="text"
                className="vm-input"
                aria-label={`Indicaciones para ${engine}`}
                placeholder={`Indicaciones para ${engine} (opcional): tono, extensión, enfoque…`}
                maxLength={600}
                value={instruction}
                onChange={({ target }) => setInstruction(target.value)}
                // What is taken back here is no part of the publication.
                onKeyDown={(event) => {
                    if (event.ctrlKey) event.stopPropagation();
                    else if (event.key === "Enter" && !event.nativeEvent.isComposing) ask();
                }}
            />
            {waiting}
            <Button busy={ai.busy} onClick={ask}>
                Borrador con {engine}…
            </Button>
        </div>
    );
}
