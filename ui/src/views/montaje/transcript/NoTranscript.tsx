import { useState } from "react";
import type { SessionOverview } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { learnStart, tellStart } from "../../../hooks/program";
import { useAction } from "../../../hooks/useAction";
import { useMethod } from "../../../hooks/useMethod";
import { Advice } from "../../../kit/Advice";
import { Button } from "../../../kit/Button";
import { Empty } from "../../../kit/Page";
import { Progress } from "../../../kit/Progress";
import { Checkbox } from "../../../kit/Toggle";
import type { ProcessingState } from "../useProcessing";

type Props = {
    overview: SessionOverview;
    processing: ProcessingState;
    // It was transcribed, and no word came of it.
    isSilent?: boolean;
};

function TranscribeLocalButton({ session, isReady }: { session: string; isReady: boolean }) {
    const transcribe = useAction(async () => {
        tellStart(
            await rpc("analysis.transcribe_start", { session_id: session, mode: "local" }),
            "Se transcribirá sin conexión",
            "Se usa el modelo descargado; puede tardar más que en la nube.",
        );
    });
    return (
        <>
            <Button
                icon="cpu"
                disabled={!isReady}
                busy={transcribe.busy}
                aria-describedby={isReady ? undefined : "falta-modelo"}
                onClick={transcribe.run}
            >
                Transcribir en este equipo
            </Button>
            {!isReady && (
                <span className="muted" id="falta-modelo">
                    <Advice>Falta un modelo: instálalo en Ajustes › Transcripción.</Advice>
                </span>
            )}
        </>
    );
}

// In place of everything that needs the text.
export function NoTranscript({ overview: { session }, processing, isSilent }: Props) {
    const mode = useMethod(
        "analysis.transcription_mode",
        {},
        { changes: ["model", "ai_provider", "connection"] },
    );
    const [onlyGood, setOnlyGood] = useState(false);
    const isInCloud = mode.data?.mode === "cloud";
    const hasGoodTakes = session.markers.some(({ kind }) => kind === "GOOD_TAKE");
    const transcribe = useAction(async () => {
        const job = await rpc("analysis.transcribe_start", {
            session_id: session.id,
            only_good_takes: isInCloud && hasGoodTakes && onlyGood,
        });
        learnStart(job);
    });
    const step = processing.steps.find(({ id }) => id === "transcribe");
    if (step?.state === "RUNNING")
        return (
            <Empty
                icon="text"
                title="Transcribiendo"
                body={
                    <>
                        {step.job?.step ?? "El texto aparecerá aquí en cuanto esté."}
                        <Progress label="Transcripción" value={step.job?.progress} />
                    </>
                }
            />
        );
    return (
        <Empty
            icon="text"
            title={isSilent ? "No se ha oído ninguna palabra" : "Esta sesión aún no tiene transcripción"}
            body={
                <>
                    {step?.state === "FAILED" && step.message && !isSilent ? (
                        <Advice>{step.message}</Advice>
                    ) : isSilent ? (
                        "Comprueba que la grabación tiene sonido. Si se oye a alguien, vuelve a transcribirla."
                    ) : (
                        "Con ella puedes cortar leyendo, subtitular y buscar clips."
                    )}
                    {isInCloud &&
                        ` «Transcribir» envía el sonido de la grabación a ${mode.data?.cloud_host}; «Transcribir en este equipo», a nadie.`}
                </>
            }
            action={
                <>
                    {isInCloud && (
                        <Button variant="primary" icon="text" busy={transcribe.busy} onClick={transcribe.run}>
                            {isSilent ? "Volver a transcribir" : "Transcribir"}
                        </Button>
                    )}
                    {isInCloud && hasGoodTakes && (
                        <Checkbox
                            label="Solo las tomas buenas"
                            checked={onlyGood}
                            onCheckedChange={setOnlyGood}
                        />
                    )}
                    <TranscribeLocalButton session={session.id} isReady={mode.data?.local_ready ?? false} />
                </>
            }
        />
    );
}
