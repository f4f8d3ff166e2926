import { Away } from "../../kit/Away";
import { Button } from "../../kit/Button";
import { count } from "../../kit/format";
import { Empty } from "../../kit/Page";
import type { ProcessingState } from "./useProcessing";

type Props = { processing: ProcessingState };

export function AwayRecording({ processing: { away, look } }: Props) {
    return away && <Away title="La grabación no está en su sitio" place={away} look={look} />;
}

// Stands where the recording would be seen.
export function MissingCopies({ processing }: Props) {
    const { steps, runStep, missingFiles: missing, away } = processing;
    if (away) return <AwayRecording processing={processing} />;
    const isMaking = steps.some(({ id, state }) => id === "derivatives" && state === "RUNNING");
    return (
        <Empty
            icon="clapper"
            title={isMaking ? "Creando las copias ligeras" : "Faltan las copias ligeras"}
            body={`Sin ellas no se puede ver ni oír la grabación. ${
                missing === 0
                    ? "Los originales están en su carpeta."
                    : `${count(missing, "archivo original no está", "archivos originales no están")} en su carpeta. Si el disco está desconectado, conéctalo.`
            }`}
            action={
                <Button
                    variant="primary"
                    busy={isMaking || runStep.busy}
                    onClick={() => runStep.run("derivatives")}
                >
                    Crear copias ligeras
                </Button>
            }
        />
    );
}
