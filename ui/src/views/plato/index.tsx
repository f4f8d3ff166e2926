import { useEffect, useState } from "react";
import { rpc } from "../../api/rpc";
import { useCommands } from "../../hooks/commands";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useAddress } from "../../hooks/useAddress";
import { useKept } from "../../hooks/useKept";
import { ToolButton } from "../../kit/Button";
import { Loaded } from "../../kit/Loaded";
import { SplitPane } from "../../kit/SplitPane";
import { ScrollArea } from "../../kit/Table";
import { TabPanel, Tabs } from "../../kit/Tabs";
import { Workspace } from "../../kit/Workspace";
import { Bar, BarState } from "./Bar";
import { Checks } from "./Checks";
import { commands } from "./commands";
import { Devices } from "./Devices";
import { Incidents } from "./Incidents";
import { Interrupted } from "./Interrupted";
import { Meters } from "./Meters";
import { Notes } from "./Notes";
import { tellRecovered } from "./notices";
import { PrompterTab } from "./PrompterTab";
import { type PrompterSettings, usePrompterSettings } from "./prompterSettings";
import { putFirst } from "./queue";
import { Result } from "./Result";
import { Shelf } from "./Shelf";
import { Stage } from "./Stage";
import { Teleprompter } from "./Teleprompter";
import { usePreparation } from "./usePreparation";
import { useRecording } from "./useRecording";
import type { Scripts } from "./useScripts";
import { useSession } from "./useSession";
import { useVoice } from "./useVoice";
import "./plato.css";

type Tab = "preparacion" | "teleprompter" | "notas" | "incidentes";

// A script that another view sends here, "?guion=4711", is the next to be read.
function useScriptOfAddress(scripts: Scripts) {
    const address = useAddress("plato");
    const id = address.get("guion");
    const { refetch } = scripts.summaries;
    // The list may be older than the script.
    const [freshFor, setFreshFor] = useState<string | null>(null);
    useEffect(() => {
        if (id) refetch().then(() => setFreshFor(id));
        else setFreshFor(null);
    }, [id, refetch]);
    const isFresh = id === freshFor;
    // biome-ignore lint/correctness/useExhaustiveDependencies: once for each script
    useEffect(() => {
        if (!id || !isFresh) return;
        if (scripts.find(id)) scripts.change(putFirst(scripts.queue, id));
        else notify.warn("El guion que ibas a grabar ya no está en el estante.");
        address.put({ guion: null }, { replace: true });
    }, [id, isFresh]);
}

// They move the text again after a click on what they would choose from.
function freeArrows() {
    const focused = document.activeElement;
    if (
        focused instanceof HTMLElement &&
        focused.matches("[role=tab], [role=radio]") &&
        !focused.matches(":focus-visible")
    )
        focused.blur();
}

export default function Plato() {
    const session = useSession();
    const { state, isLive } = session;
    const [chosenTab, setTab] = useKept<Tab | null>("pestaña", null);
    const tab = chosenTab ?? (isLive ? "teleprompter" : "preparacion");
    // While somebody speaks, the picture gets the room of the shelf, unless the window has plenty.
    const [shelfOpen, setShelfOpen] = useKept<boolean | null>("estante", null);
    const isShelfOpen = shelfOpen ?? (!isLive || window.innerWidth >= 1700);
    const [isSideOpen, setIsSideOpen] = useKept("panel", true);

    const [settings, changeSettings] = usePrompterSettings();
    const recording = useRecording(session, {
        onStart: () => setTab("teleprompter"),
        onStop: () => setTab("preparacion"),
    });
    const { scripts, scroller, hasText, isReading } = recording;
    const { script, text } = scripts;
    const voice = useVoice(
        settings.mode === "voice" && isReading && state === "RECORDING" && session.session && script && text
            ? { session: session.session.id, script: script.id, text }
            : null,
        scroller,
    );
    const preparation = usePreparation(session, scripts, () => setTab("preparacion"));
    useScriptOfAddress(scripts);

    const recover = useAction(async (id: string) => {
        const report = await rpc("capture.recover", { session_id: id });
        tellRecovered(report);
        session.follow({ session: report.session, active: false, meters: null, preview_streams: [] });
        setTab("preparacion");
    });

    function changeMode(mode: PrompterSettings["mode"]) {
        changeSettings({ mode });
        voice.forget();
        freeArrows();
        if (mode === "voice" && state === "RECORDING") recording.startReading();
    }

    // Moved by hand, the text is followed from its new place.
    const moved = (move: () => void) => () => {
        move();
        voice.startAgain();
    };

    const size = (step: number) => () => changeSettings({ fontPx: settings.fontPx + step });
    const speed = (step: number) => () => changeSettings({ wpm: settings.wpm + step });
    const bound = useCommands(commands, {
        start: state === "READY" && recording.start.run,
        pause: session.isRunning && recording.pause.run,
        stop: session.isRunning && recording.stop.run,
        goodTake: session.isRunning && recording.goodTake.run,
        nextScript:
            scripts.queue.ids.length > 0 &&
            (() => (scripts.goOn ? scripts.goOn() : notify.info("No quedan más guiones en la cola."))),
        run: hasText && voice.word === null && recording.toggleReading,
        faster: speed(10),
        slower: speed(-10),
        back: hasText && moved(() => scroller.jump(-1)),
        forward: hasText && moved(() => scroller.jump(1)),
        // Nobody can read on from a text that turns around.
        mirror: state !== "RECORDING" && (() => changeSettings({ mirror: !settings.mirror })),
        larger: size(2),
        smaller: size(-2),
    });

    function chooseTab(next: Tab) {
        setTab(next);
        freeArrows();
    }

    const shown = session.session;
    const incidents = shown?.incidents ?? [];
    const tabs: { value: Tab; label: string }[] = [
        { value: "preparacion", label: state === "READY_TO_EDIT" ? "Sesión" : "Preparación" },
        { value: "teleprompter", label: "Teleprompter" },
        { value: "notas", label: "Notas" },
        { value: "incidentes", label: incidents.length ? `Incidentes (${incidents.length})` : "Incidentes" },
    ];
    const canPrepare = ["IDLE", "FAILED", "RECOVERABLE"].includes(state) && !preparation.prepare.busy;

    const contents: Record<Tab, () => React.ReactNode> = {
        preparacion: () =>
            state === "READY_TO_EDIT" && shown ? (
                <Result session={shown} />
            ) : (
                <div className="vm-stack">
                    <Checks checks={preparation.checks} />
                    <Loaded from={preparation.devices} label="Buscando dispositivos…">
                        {(devices) => (
                            <Devices
                                project={preparation.project}
                                devices={devices}
                                form={preparation.form}
                                disabled={!canPrepare}
                                isSearching={preparation.devices.isFetching}
                                onChange={preparation.change}
                                onSearch={() => void preparation.devices.refetch()}
                            />
                        )}
                    </Loaded>
                </div>
            ),
        teleprompter: () => (
            <PrompterTab
                scripts={scripts}
                settings={settings}
                voice={voice}
                isReading={isReading}
                commands={bound}
                onChange={changeSettings}
                onMode={changeMode}
                onRewind={hasText ? moved(() => scroller.rewind()) : null}
            />
        ),
        notas: () => (
            <Notes
                sessionId={shown?.id ?? null}
                sceneNotes={recording.sceneNotes}
                waiting={preparation.notes}
            />
        ),
        incidentes: () => <Incidents incidents={incidents} pauses={shown?.pauses ?? []} />,
    };

    return (
        <Workspace
            title={shown?.title ?? "Plató"}
            state={<BarState session={session} preparation={preparation} />}
            actions={
                <>
                    <Bar
                        session={session}
                        preparation={preparation}
                        recording={recording}
                        commands={bound}
                        canPrepare={canPrepare}
                    />
                    <span className="vm-toolbar__sep" />
                    <ToolButton
                        action={{
                            label: "Estante de guiones",
                            icon: "pen",
                            checked: isShelfOpen,
                            run: () => setShelfOpen(!isShelfOpen),
                        }}
                    />
                    <ToolButton
                        action={{
                            label: "Panel de la sesión",
                            icon: "sliders",
                            checked: isSideOpen,
                            run: () => setIsSideOpen(!isSideOpen),
                        }}
                    />
                </>
            }
        >
            <SplitPane
                name="plato-estante"
                label="el estante"
                side="left"
                size={264}
                min={200}
                max={420}
                isOpen={isShelfOpen}
                pane={<Shelf scripts={scripts} />}
            >
                <SplitPane
                    name="plato-panel"
                    label="el panel"
                    side="right"
                    size={352}
                    min={280}
                    max={560}
                    isOpen={isSideOpen}
                    pane={
                        <div className="plato-side">
                            <Tabs
                                label="Panel de la sesión"
                                tabs={tabs}
                                value={tab}
                                idPrefix="plato"
                                onChange={chooseTab}
                            />
                            <ScrollArea label="Contenido del panel" maxHeight="100%">
                                <TabPanel idPrefix="plato" value={tab}>
                                    {contents[tab]()}
                                </TabPanel>
                            </ScrollArea>
                        </div>
                    }
                >
                    <div className="plato-stage">
                        {!isLive && state !== "FINALIZING" && (
                            <Interrupted busy={recover.busy} onRecover={recover.run} />
                        )}
                        <Stage session={session} isPreparing={preparation.prepare.busy}>
                            {hasText && scripts.text && (
                                <Teleprompter
                                    name={recording.textName}
                                    text={scripts.text}
                                    scroller={scroller}
                                    settings={settings}
                                    isRunning={isReading}
                                    spokenWord={voice.word}
                                    onScene={recording.enterScene}
                                    onEnd={recording.stopReading}
                                />
                            )}
                        </Stage>
                        <Meters session={session} />
                    </div>
                </SplitPane>
            </SplitPane>
        </Workspace>
    );
}
