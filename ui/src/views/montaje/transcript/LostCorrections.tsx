import { Button } from "../../../kit/Button";
import { Notice } from "../../../kit/Notice";

type Props = { texts: string[]; onClose: () => void };

// What was typed for sentences that a new transcription has replaced.
export function LostCorrections({ texts, onClose }: Props) {
    if (texts.length === 0) return null;
    return (
        <Notice
            tone="warn"
            title="La sesión se ha vuelto a transcribir y estas frases ya no están"
            body={texts.join(" ")}
            recovery="Copia lo que quieras conservar y corrige la frase nueva."
            action={
                <Button size="sm" onClick={onClose}>
                    Entendido
                </Button>
            }
        />
    );
}
