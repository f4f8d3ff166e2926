import { useEffect, useRef } from "react";
import { Link } from "react-router";
import type { SessionOverview } from "../../api/contracts";
import { useMethod } from "../../hooks/useMethod";
import { buttonClass } from "../../kit/Button";
import { formatDuration } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { Empty, Page } from "../../kit/Page";
import { TabPanel, Tabs } from "../../kit/Tabs";
import { Workspace } from "../../kit/Workspace";
import { addresses } from "../../labels/addresses";
import { sessionStates } from "../../labels/recording";
import { Clips } from "./clips/Clips";
import { Pauses, usePausesOf } from "./clock";
import { saveLists } from "./editing/saveLists";
import { Exports } from "./export/Exports";
import { Gone } from "./Gone";
import { keepFocus } from "./inspector/handFocus";
import { OpenPiece } from "./OpenPiece";
import { PieceTab } from "./PieceTab";
import { ProcessingPanel, RetranscribeQuestion } from "./Processing";
import { Reading } from "./Reading";
import { Transcript } from "./transcript/Transcript";
import { type ProcessingState, useProcessing } from "./useProcessing";
import { tabs, useShown } from "./useShown";

function stateOf({ isNew, isRunning, steps }: ProcessingState) {
    const step = steps.find(({ state }) => state === "RUNNING");
    if (isRunning || step) return step ? `Procesando: ${step.label}` : "Procesando…";
    return isNew ? "Sin procesar" : null;
}

function Opened({ overview }: { overview: SessionOverview }) {
    const { session } = overview;
    const { piece, tab, show } = useShown();
    const content = useRef<HTMLDivElement>(null);
    const processing = useProcessing(overview);
    const { isNew, isRunning } = processing;

    // What led here is often gone. Whoever works with the keyboard goes on with what there is now.
    const edited = tab === "editor" ? piece : null;
    // biome-ignore lint/correctness/useExhaustiveDependencies: they say when something else is shown
    useEffect(() => {
        if (document.activeElement === document.body) content.current?.focus();
    }, [tab, edited]);

    const isWaiting = (isNew || isRunning) && !overview.transcript_id;
    function shown() {
        switch (tab) {
            case "propuestas":
            case "transcripcion":
                return (
                    <Reading overview={overview} processing={processing} isWaiting={isWaiting}>
                        {(player) =>
                            isWaiting ? (
                                <div className="montaje__waiting">
                                    <ProcessingPanel processing={processing} />
                                </div>
                            ) : tab === "propuestas" ? (
                                <Clips overview={overview} player={player} processing={processing} />
                            ) : (
                                <Transcript overview={overview} player={player} processing={processing} />
                            )
                        }
                    </Reading>
                );
            case "editor":
                return (
                    <PieceTab overview={overview}>
                        {(piece, all) => (
                            <OpenPiece key={piece.edl_id} {...{ overview, processing, piece, all }} />
                        )}
                    </PieceTab>
                );
            case "exportar":
                return (
                    <Exports
                        overview={overview}
                        pieceId={piece}
                        onPiece={(id) => show({ piece: id })}
                        saveList={() => saveLists(overview.pieces)}
                    />
                );
        }
    }

    return (
        <Workspace
            title={session.title}
            state={
                <>
                    <span className="mono">{formatDuration(session.duration_ns)}</span>
                    <span>{stateOf(processing)}</span>
                </>
            }
            actions={
                // biome-ignore lint/a11y/noStaticElementInteractions: its tabs are what is worked with
                <div onMouseDown={keepFocus}>
                    <Tabs
                        label="Vistas de la grabación"
                        idPrefix="montaje"
                        tabs={[...tabs]}
                        value={tab}
                        onChange={(value) => show({ tab: value })}
                    />
                </div>
            }
        >
            <div role="group" aria-label="Contenido" className="montaje" ref={content} tabIndex={-1}>
                <Pauses value={usePausesOf(session.pauses)}>
                    <TabPanel idPrefix="montaje" value={tab}>
                        {shown()}
                    </TabPanel>
                </Pauses>
                <RetranscribeQuestion question={processing.question} />
            </div>
        </Workspace>
    );
}

export function Recording({ id }: { id: string }) {
    const overview = useMethod(
        "media.session_overview",
        { session_id: id },
        { changes: ["session", "pipeline", "transcript", "clip_candidate", "piece"] },
    );
    if (overview.error?.isGone) return <Gone what="Esta grabación" isPage />;
    if (!overview.data)
        return (
            <Page title="Montaje">
                <Loaded from={overview} label="Abriendo la grabación…">
                    {() => null}
                </Loaded>
            </Page>
        );
    const { session } = overview.data;
    if (session.state !== "READY_TO_EDIT")
        return (
            <Empty
                icon="camera"
                isPage
                title={session.title}
                body={`Esta grabación aún no ha terminado: ${sessionStates[session.state].toLowerCase()}.`}
                action={
                    <Link to={addresses.runningRecording(id)} className={buttonClass({ variant: "primary" })}>
                        Abrir en el plató
                    </Link>
                }
            />
        );
    return <Opened overview={overview.data} />;
}
