import { useState } from "react";
import type { TimecodedTranscript } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { History } from "../../../features/versions/History";
import { Button } from "../../../kit/Button";
import { Dialog } from "../../../kit/Dialog";
import { count } from "../../../kit/format";
import { correctionsOf } from "./corrections";

const engines: Record<string, string> = {
    "whisper.cpp": "Transcrita en este equipo",
    "vellamor-cloud": "Transcrita con Vellamor Cloud",
    manual: "Escrita a mano",
    imported: "Importada",
    fixture: "Texto de ejemplo de la sesión sintética (no es reconocimiento de voz)",
};

// "es" is "español".
function languageOf(code: string) {
    try {
        return new Intl.DisplayNames("es-ES", { type: "language" }).of(code) ?? code;
    } catch {
        return code;
    }
}

// A poor model may have taken the place of a good text.
function Versions({ session, id }: { session: string; id: string }) {
    const [isOpen, setIsOpen] = useState(false);
    const close = () => setIsOpen(false);
    async function restore(version: number) {
        await correctionsOf(session).saver.flush();
        await rpc("analysis.transcript_restore", { session_id: session, version });
        close();
    }
    return (
        <>
            <Button size="sm" variant="ghost" icon="history" onClick={() => setIsOpen(true)}>
                Versiones
            </Button>
            <Dialog open={isOpen} wide title="Versiones de la transcripción" onClose={close}>
                <div className="montaje__versions">
                    <History
                        kind="transcript"
                        id={id}
                        empty="Aún no hay versiones anteriores. Al corregir el texto o volver a transcribir se guarda el de antes."
                        isLong
                        restore={restore}
                    />
                </div>
            </Dialog>
        </>
    );
}

// Where the text comes from, and what it was before.
export function Origin({
    transcript: { id, session_id: session, engine, language, segments },
}: {
    transcript: TimecodedTranscript;
}) {
    return (
        <div className="transcript__about vm-row muted">
            <p>
                {[
                    engines[engine] ?? engine,
                    `Idioma: ${languageOf(language)}`,
                    count(segments.length, "frase", "frases"),
                ]
                    .filter(Boolean)
                    .join(" · ")}
            </p>
            <Versions session={session} id={id} />
        </div>
    );
}
