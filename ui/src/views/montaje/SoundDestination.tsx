import { rpc } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { Advice } from "../../kit/Advice";
import { Button } from "../../kit/Button";

// Where the sound of a recording goes when it is transcribed, beside whatever starts that, and how it stays here.
export function SoundDestination() {
    const status = useMethod(
        "analysis.transcription_mode",
        {},
        { changes: ["model", "ai_provider", "connection"] },
    );
    const stay = useAction(async () => {
        await rpc("analysis.transcription_mode_set", { mode: "local" });
        await status.refetch();
    });
    if (!status.data) return null;
    const { mode, cloud_host: host, local_ready: isReady } = status.data;
    if (mode === "local")
        return <p className="muted">Se transcribe en este equipo: el sonido no sale de él.</p>;
    return (
        <div className="vm-row">
            <p>
                Para transcribirla, el sonido de la grabación se envía a <span className="mono">{host}</span>.
                La imagen no.
            </p>
            {isReady ? (
                <Button size="sm" icon="cpu" busy={stay.busy} onClick={() => stay.run()}>
                    Transcribir siempre en este equipo
                </Button>
            ) : (
                <p className="muted">
                    <Advice>
                        Para que no salga de aquí, instala un modelo en Ajustes › Transcripción y elige «En
                        este equipo».
                    </Advice>
                </p>
            )}
        </div>
    );
}
