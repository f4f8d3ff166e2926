import type { TimecodedTranscript } from "../../../api/contracts";
import { count } from "../../../kit/format";

const engines: Record<string, string> = {
    "whisper.cpp": "Transcrita en este equipo",
    "vellamor-cloud": "Transcrita con Vellamor Cloud",
    manual: "Escrita a mano",
    imported: "Importada",
    fixture: "Texto de ejemplo de la sesión sintética (no es reconocimiento de voz)",
};

// Where the text comes from.
export function Origin({
    transcript: { engine, model, language, segments },
}: {
    transcript: TimecodedTranscript;
}) {
    return (
        <p className="transcript__about muted">
            {[
                engines[engine] ?? engine,
                engine === "whisper.cpp" && model,
                `Idioma: ${language}`,
                count(segments.length, "frase", "frases"),
            ]
                .filter(Boolean)
                .join(" · ")}
        </p>
    );
}
