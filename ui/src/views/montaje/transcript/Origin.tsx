import type { TimecodedTranscript } from "../../../api/contracts";
import { count } from "../../../kit/format";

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

// Where the text comes from.
export function Origin({ transcript: { engine, language, segments } }: { transcript: TimecodedTranscript }) {
    return (
        <p className="transcript__about muted">
            {[
                engines[engine] ?? engine,
                `Idioma: ${languageOf(language)}`,
                count(segments.length, "frase", "frases"),
            ]
                .filter(Boolean)
                .join(" · ")}
        </p>
    );
}
