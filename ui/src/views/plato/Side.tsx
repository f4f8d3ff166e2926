import { Loaded } from "../../kit/Loaded";
import { isReachedByKeys } from "../../kit/presses";
import { ScrollArea } from "../../kit/Table";
import { TabPanel, Tabs } from "../../kit/Tabs";
import { Checks } from "./Checks";
import { Devices } from "./Devices";
import { Incidents } from "./Incidents";
import { Notes } from "./Notes";
import { PrompterTab } from "./PrompterTab";
import type { PrompterSettings } from "./prompterSettings";
import { Result } from "./Result";
import type { PlatoCommands } from "./usePlatoCommands";
import type { Preparation } from "./usePreparation";
import type { Recording } from "./useRecording";
import type { Session } from "./useSession";
import type { Voice } from "./useVoice";

export type Tab = "preparacion" | "teleprompter" | "notas" | "incidentes";

// They move the text again after a click on what they would choose from.
function freeArrows() {
    const focused = document.activeElement;
    if (
        focused instanceof HTMLElement &&
        focused.matches("[role=tab], [role=radio]") &&
        !isReachedByKeys(focused)
    )
        focused.blur();
}

type Props = {
    tab: Tab;
    onTab: (tab: Tab) => void;
    session: Session;
    preparation: Preparation;
    canPrepare: boolean;
    recording: Recording;
    voice: Voice;
    settings: PrompterSettings;
    onSettings: (part: Partial<PrompterSettings>) => void;
    commands: PlatoCommands;
};

// Beside the picture: what is chosen before a recording, and what one needs while it runs.
export function Side({
    tab,
    onTab,
    session: shown,
    preparation,
    canPrepare,
    recording,
    voice,
    settings,
    onSettings,
    commands,
}: Props) {
    const { session, state } = shown;
    const incidents = session?.incidents ?? [];
    const tabs: { value: Tab; label: string }[] = [
        { value: "preparacion", label: state === "READY_TO_EDIT" ? "Sesión" : "Preparación" },
        { value: "teleprompter", label: "Teleprompter" },
        { value: "notas", label: "Notas" },
        { value: "incidentes", label: incidents.length ? `Incidentes (${incidents.length})` : "Incidentes" },
    ];

    function chooseTab(next: Tab) {
        onTab(next);
        freeArrows();
    }

    function changeMode(mode: PrompterSettings["mode"]) {
        onSettings({ mode });
        voice.forget();
        freeArrows();
        if (mode === "voice" && state === "RECORDING") recording.startReading();
    }

    function rewind() {
        recording.scroller.rewind();
        voice.startAgain();
    }

    const contents: Record<Tab, () => React.ReactNode> = {
        preparacion: () =>
            state === "READY_TO_EDIT" && session ? (
                <Result session={session} />
            ) : (
                <div className="vm-stack">
                    <Checks checks={preparation.checks} areOld={preparation.areChecksOld} session={shown} />
                    <Loaded from={preparation.devices} label="Buscando dispositivos…">
                        {(devices) => (
                            <Devices
                                project={preparation.project}
                                devices={devices}
                                form={preparation.form}
                                unplugged={preparation.unplugged}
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
                scripts={recording.scripts}
                settings={settings}
                voice={voice}
                isReading={recording.isReading}
                commands={commands}
                onChange={onSettings}
                onMode={changeMode}
                onRewind={recording.hasText ? rewind : null}
            />
        ),
        notas: () => (
            <Notes
                sessionId={session?.id ?? null}
                sceneNotes={recording.sceneNotes}
                waiting={preparation.notes}
            />
        ),
        incidentes: () => <Incidents incidents={incidents} pauses={session?.pauses ?? []} />,
    };

    return (
        <div className="plato-side">
            <Tabs label="Panel de la sesión" tabs={tabs} value={tab} idPrefix="plato" onChange={chooseTab} />
            <ScrollArea label="Contenido del panel" maxHeight="100%">
                <TabPanel idPrefix="plato" value={tab}>
                    {contents[tab]()}
                </TabPanel>
            </ScrollArea>
        </div>
    );
}
