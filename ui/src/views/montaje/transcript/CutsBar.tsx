import type { CutReason } from "../../../api/contracts";
import { Button } from "../../../kit/Button";
import { count } from "../../../kit/format";
import type { ProcessingState } from "../useProcessing";
import { areSure, cutReasons } from "./cutNames";
import type { Cuts } from "./useCuts";

// Looks for what can go, and takes all of one kind out at once.
export function CutsBar({ cuts, processing }: { cuts: Cuts; processing: ProcessingState }) {
    const isLooking = processing.steps.some(({ id, state }) => id === "cuts" && state === "RUNNING");
    const proposed = (Object.keys(cutReasons) as CutReason[])
        .map((reason) => ({
            reason,
            amount: areSure(cuts.cuts, reason).length,
        }))
        .filter(({ reason, amount }) => amount > 0 && reason !== "MANUAL");
    return (
        <>
            <Button
                icon="search"
                busy={isLooking || processing.runStep.busy}
                onClick={() => processing.runStep.run("cuts")}
            >
                Detectar silencios y muletillas
            </Button>
            {proposed.map(({ reason, amount }) => (
                <Button
                    decides
                    key={reason}
                    variant="ghost"
                    icon="scissors"
                    busy={cuts.isTaking}
                    onClick={() => cuts.takeAll(reason)}
                >
                    Quitar {count(amount, cutReasons[reason].one, cutReasons[reason].several)}
                </Button>
            ))}
        </>
    );
}
