import { useState } from "react";
import type { SessionOverview } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useAiRequest } from "../../../hooks/useAiRequest";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { count } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { oneStop } from "../../../kit/listStops";
import { Empty } from "../../../kit/Page";
import type { PlayerControl } from "../../../kit/playerControl";
import { CreatePiece, type NewPiece } from "../CreatePiece";
import { NoTranscript } from "../transcript/NoTranscript";
import type { ProcessingState } from "../useProcessing";
import { ClipCard } from "./ClipCard";
import "./clips.css";

type Props = { overview: SessionOverview; player: PlayerControl | null; processing: ProcessingState };

function useAiClips(session: string) {
    const request = useAiRequest(
        `clips ${session}`,
        async () => {
            const { pending, reason } = await rpc("analysis.clips_ai_prepare", { session_id: session });
            if (!pending) notify.info("La IA no puede proponer clips ahora", reason ?? undefined);
            return pending;
        },
        (token) => rpc("analysis.clips_ai_run", { token }),
    );
    async function run() {
        const clips = await request.run();
        if (clips?.length === 0) notify.info("La IA no ha encontrado ningún clip en esta grabación");
        else if (clips) notify.ok(`La IA ha propuesto ${count(clips.length, "clip", "clips")}`);
    }
    return { ...request, run };
}

export function Clips({ overview, player, processing }: Props) {
    const { session, transcript_id: transcriptId } = overview;
    const args = { session_id: session.id };
    const clips = useMethod("analysis.candidates", args, { changes: ["clip_candidate"] });
    const sentences = useMethod("analysis.sentences", args, { changes: ["transcript"] });
    const stored = useMethod("analysis.cuts", args, { changes: ["cut"] });
    const cuts = stored.data?.filter(({ accepted }) => accepted).map(({ range }) => range) ?? [];
    const [chosen, setChosen] = useState<string[]>([]);
    const [wanted, setWanted] = useState<NewPiece | null>(null);
    const ai = useAiClips(session.id);
    const isLooking = processing.steps.some(({ id, state }) => id === "clips" && state === "RUNNING");
    const merge = useAction(async (ids: string[]) => {
        await rpc("analysis.candidates_merge", { ids });
        setChosen([]);
    });
    const propose = (
        <>
            <Button
                icon="search"
                busy={isLooking || processing.runStep.busy}
                onClick={() => processing.runStep.run("clips")}
            >
                Proponer clips
            </Button>
            <Button icon="send" busy={ai.busy} onClick={ai.run}>
                Pedir propuestas a la IA
            </Button>
        </>
    );
    return (
        <Loaded from={clips} label="Buscando clips…">
            {(found) => {
                if (found.length === 0)
                    return transcriptId ? (
                        <Empty
                            icon="scissors"
                            title="Aún no hay clips"
                            body="Vellamor busca fragmentos que se entiendan por sí solos. También puedes marcar uno en la transcripción."
                            action={propose}
                        />
                    ) : (
                        <NoTranscript overview={overview} processing={processing} />
                    );
                const open = found
                    .filter(({ status }) => status !== "MERGED" && status !== "REJECTED")
                    .map(({ id }) => id)
                    .filter((id) => chosen.includes(id));
                return (
                    <div className="clips">
                        <div className="vm-toolbar">
                            {transcriptId && propose}
                            {open.length > 1 && (
                                <Button icon="link" busy={merge.busy} onClick={() => merge.run(open)}>
                                    Unir {open.length} clips
                                </Button>
                            )}
                        </div>
                        <div ref={oneStop} className="clips__list">
                            {found.map((clip) => (
                                <ClipCard
                                    key={clip.id}
                                    clip={clip}
                                    sentences={sentences.data ?? []}
                                    cuts={cuts}
                                    player={player}
                                    isChosen={chosen.includes(clip.id)}
                                    onChoose={(isChosen) =>
                                        setChosen((ids) =>
                                            isChosen ? [...ids, clip.id] : ids.filter((id) => id !== clip.id),
                                        )
                                    }
                                    onCreate={() => setWanted({ title: clip.title, range: clip.range, clip })}
                                />
                            ))}
                        </div>
                        <CreatePiece session={session} wanted={wanted} onClose={() => setWanted(null)} />
                    </div>
                );
            }}
        </Loaded>
    );
}
