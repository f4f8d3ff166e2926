import { useState } from "react";
import type { ClipCandidate, SessionOverview } from "../../../api/contracts";
import { RpcError, rpc, toRpcError } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useAiRequest } from "../../../hooks/useAiRequest";
import { useMethod } from "../../../hooks/useMethod";
import { useParts } from "../../../hooks/useParts";
import { useProposed } from "../../../hooks/useProposed";
import { Button } from "../../../kit/Button";
import { count } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { oneStop } from "../../../kit/listStops";
import { Notice } from "../../../kit/Notice";
import { Empty } from "../../../kit/Page";
import type { PlayerControl } from "../../../kit/playerControl";
import { CreatePiece, type NewPiece } from "../CreatePiece";
import { NoTranscript } from "../transcript/NoTranscript";
import type { ProcessingState } from "../useProcessing";
import { ClipCard } from "./ClipCard";
import "./clips.css";

type Props = { overview: SessionOverview; player: PlayerControl | null; processing: ProcessingState };

const idsOf = (clips: ClipCandidate[] | undefined) => (clips ?? []).map(({ id }) => id);

type Storing = { run: () => Promise<unknown> };

function useAiClips(session: string) {
    // Of what was paid for and could not be stored.
    const [unstored, setUnstored] = useProposed<Storing[]>(
        `clips sin guardar ${session}`,
        [],
        (all) => all.length > 0,
    );
    const request = useAiRequest(
        `clips ${session}`,
        async () => {
            const { pending, reason } = await rpc("analysis.clips_ai_prepare", { session_id: session });
            if (!pending) notify.info("La IA no puede proponer clips ahora", reason ?? undefined);
            return pending;
        },
        async (token) => {
            try {
                return await rpc("analysis.clips_ai_run", { token });
            } catch (failure) {
                const { remedy, code, message, recovery } = toRpcError(failure);
                if (!remedy) throw failure;
                setUnstored((last) => [...last, remedy]);
                throw new RpcError({
                    code,
                    message: "La IA ha propuesto clips, pero no se han podido guardar.",
                    recovery: `${message} ${recovery ?? ""} Las propuestas te esperan en los clips de la grabación.`,
                    retryable: false,
                });
            }
        },
    );
    const store = useAction(async () => {
        for (const one of unstored) {
            await one.run();
            setUnstored((last) => last.filter((other) => other !== one));
        }
        notify.ok("Clips guardados");
    });
    const [newest, setNewest] = useState<string>();
    async function run() {
        const clips = await request.run();
        setNewest(clips?.[0]?.id);
        if (clips?.length === 0) notify.info("La IA no ha encontrado ningún clip más en esta grabación");
        else if (clips) notify.ok(`La IA ha propuesto ${count(clips.length, "clip", "clips")}`);
    }
    return { ...request, run, newest, unstored, store, discard: () => setUnstored([]) };
}

function Unstored({ unstored, store, discard }: ReturnType<typeof useAiClips>) {
    return (
        unstored.length > 0 && (
            <Notice
                tone="warn"
                title="Hay clips propuestos por la IA sin guardar"
                body="Guárdalos antes de cerrar Vellamor: no hace falta volver a pedirlos."
                action={
                    <>
                        <Button decides size="sm" variant="primary" busy={store.busy} onClick={store.run}>
                            Guardar los clips
                        </Button>
                        <Button decides size="sm" disabled={store.busy} onClick={discard}>
                            Descartar
                        </Button>
                    </>
                }
            />
        )
    );
}

export function Clips({ overview, player, processing }: Props) {
    const { session, transcript_id: transcriptId } = overview;
    const args = { session_id: session.id };
    const clips = useMethod("analysis.candidates", args, { changes: ["clip_candidate"] });
    const sentences = useMethod("analysis.sentences", args, { changes: ["transcript"] });
    useParts(clips.data, idsOf);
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
                if (found.length === 0 && ai.unstored.length === 0)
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
                        <div>
                            <div className="vm-toolbar">
                                {transcriptId && propose}
                                {open.length > 1 && (
                                    <Button icon="link" busy={merge.busy} onClick={() => merge.run(open)}>
                                        Unir {open.length} clips
                                    </Button>
                                )}
                            </div>
                            <Unstored {...ai} />
                        </div>
                        <div ref={oneStop} className="clips__list">
                            {found.map((clip) => (
                                <ClipCard
                                    key={clip.id}
                                    ref={clip.id === ai.newest ? ai.answers : undefined}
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
