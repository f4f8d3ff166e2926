import { Button } from "../../kit/Button";
import { Empty } from "../../kit/Page";
import type { ProcessingState } from "./useProcessing";

// Stands where the recording would be seen.
export function MissingCopies({ processing: { steps, runStep } }: { processing: ProcessingState }) {
    const isMaking = steps.some(({ id, state }) => id === "derivatives" && state === "RUNNING");
    return (
        <Empty
            icon="clapper"
            title={isMaking ? "Creando las copias ligeras" : "Faltan las copias ligeras"}
            body="Sin ellas no se puede ver ni oír la grabación. Los originales siguen enteros."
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
