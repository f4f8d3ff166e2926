import { ClaimsPanel } from "../../../features/claims/ClaimsPanel";
import { useMethod } from "../../../hooks/useMethod";
import { Loaded } from "../../../kit/Loaded";
import { Notice } from "../../../kit/Notice";
import { Panel } from "../../../kit/Page";
import { Gone } from "./Gone";
import { useOpenClaim } from "./useOpenClaim";

// The evidence of a script, before any piece is made of it.
export function ScriptReview({ id }: { id: string }) {
    const script = useMethod("store.script", { id }, { changes: ["script"] });
    const [claim, openClaim] = useOpenClaim();
    if (script.error?.isGone) return <Gone title="Este guion ya no está" />;
    return (
        <div className="piezas-body">
            <Loaded from={script} label="Cargando el guion…">
                {({ title }) => (
                    <Panel title={`Guion: ${title || "sin título"}`}>
                        <div className="vm-stack">
                            <Notice
                                role="none"
                                title="Revisión a nivel de guion"
                                body="Aquí preparas la evidencia de cada frase. La aprobación firmada se hace sobre cada pieza que use este guion."
                            />
                            <ClaimsPanel scope={{ script_id: id }} open={claim} onOpen={openClaim} />
                        </div>
                    </Panel>
                )}
            </Loaded>
        </div>
    );
}
