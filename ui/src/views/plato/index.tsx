import { rpc } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { useKept } from "../../hooks/useKept";
import { ToolButton } from "../../kit/Button";
import { SplitPane } from "../../kit/SplitPane";
import { Workspace } from "../../kit/Workspace";
import { Bar, BarState } from "./Bar";
import { Interrupted } from "./Interrupted";
import { Meters } from "./Meters";
import { tellRecovered } from "./notices";
import { usePrompterSettings } from "./prompterSettings";
import { Shelf } from "./Shelf";
import { Side, type Tab } from "./Side";
import { Stage } from "./Stage";
import { Teleprompter } from "./Teleprompter";
import { usePlatoCommands } from "./usePlatoCommands";
import { usePreparation } from "./usePreparation";
import { useRecording } from "./useRecording";
import { useScriptOfAddress } from "./useScriptOfAddress";
import { useSession } from "./useSession";
import { useVoice } from "./useVoice";
import "./plato.css";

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
        onStart: () => {
            setTab("teleprompter");
            preparation.forget();
        },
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

    const bound = usePlatoCommands(session, preparation, recording, voice, settings, changeSettings);
    const canPrepare =
        (["IDLE", "FAILED", "RECOVERABLE"].includes(state) || preparation.isOutdated) &&
        !preparation.prepare.busy;

    return (
        <Workspace
            title={session.session?.title ?? "Plató"}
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
                        <Side
                            tab={tab}
                            onTab={setTab}
                            session={session}
                            preparation={preparation}
                            canPrepare={canPrepare}
                            recording={recording}
                            voice={voice}
                            settings={settings}
                            onSettings={changeSettings}
                            commands={bound}
                        />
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
                                    isRunning={recording.isMoving}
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
