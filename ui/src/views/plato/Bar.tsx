import { useEffect, useRef } from "react";
import { Link } from "react-router";
import type { BoundCommand } from "../../hooks/commands";
import { Badge } from "../../kit/Badge";
import { Button, buttonClass } from "../../kit/Button";
import { Input } from "../../kit/Field";
import { catchFocus } from "../../kit/focus";
import { tooltip } from "../../kit/Tooltip";
import { addresses } from "../../labels/addresses";
import { studioStates } from "../../labels/recording";
import type { commands } from "./commands";
import { Elapsed } from "./Meters";
import { isBeginning, useMeters } from "./useMeters";
import type { Preparation } from "./usePreparation";
import type { Recording as RecordingWithText } from "./useRecording";
import type { Session } from "./useSession";

type StateProps = { session: Session; preparation: Preparation };

function Recording({ session }: { session: Session }) {
    const meters = useMeters(session);
    if (meters?.starting) return <span role="status">Empezando…</span>;
    if (meters && isBeginning(meters)) return <span role="status">Esperando al micrófono…</span>;
    return (
        <>
            <Badge tone="danger">REC</Badge>
            <span role="status">{studioStates.RECORDING}</span>
        </>
    );
}

function Ready({ session }: { session: Session }) {
    const lacks = useMeters(session)?.track_health.some(({ health }) => health === "LOST");
    return <span role="status">{lacks ? "Falta un dispositivo" : studioStates.READY}</span>;
}

export function BarState({ session, preparation }: StateProps) {
    const { state, isLive } = session;
    return (
        <>
            {state === "IDLE" && session.isKnown && (
                <Input
                    className="plato-title"
                    label="Título de la sesión"
                    maxLength={200}
                    hideLabel
                    placeholder={preparation.usualTitle}
                    value={preparation.title}
                    onChange={({ target }) => preparation.setTitle(target.value)}
                />
            )}
            {state === "PAUSED" && <Badge tone="warn">PAUSA</Badge>}
            {state === "RECORDING" ? (
                <Recording session={session} />
            ) : state === "READY" && !preparation.prepare.busy ? (
                <Ready session={session} />
            ) : (
                <span role="status">{studioStates[preparation.prepare.busy ? "PREFLIGHT" : state]}</span>
            )}
            {(isLive || state === "READY_TO_EDIT") && <Elapsed session={session} />}
        </>
    );
}

type Props = StateProps & {
    recording: RecordingWithText;
    commands: Record<keyof typeof commands.commands, BoundCommand>;
    canPrepare: boolean;
};

// What can be done with the session as it stands. No button turns into another one, and where "Grabar" was stands the
// one that does no harm when it is pressed by mistake.
export function Bar({ session, preparation, recording, commands: can, canPrepare }: Props) {
    const { state } = session;
    const isPreparing = preparation.prepare.busy || state === "PREFLIGHT";
    // Whoever has just prepared it goes on to record.
    const hasPrepared = useRef(false);
    useEffect(() => {
        if (isPreparing) hasPrepared.current = true;
        else if (state !== "READY") hasPrepared.current = false;
    });
    if (canPrepare || isPreparing)
        return (
            <Button
                key="prepare"
                variant="primary"
                icon="check"
                disabled={!preparation.isReady || !session.isKnown}
                busy={isPreparing}
                onClick={() => preparation.prepare.run()}
            >
                Comprobar y preparar
            </Button>
        );
    if (state === "READY")
        return (
            <>
                <Button
                    key="devices"
                    busy={preparation.changeDevices.busy}
                    onClick={() => preparation.changeDevices.run()}
                >
                    Cambiar dispositivos
                </Button>
                <Button
                    key="start"
                    ref={hasPrepared.current ? catchFocus : undefined}
                    variant="rec"
                    icon="circle"
                    busy={recording.start.busy}
                    onClick={() => recording.start.run()}
                    {...tooltip(can.start.label, "R")}
                >
                    Grabar
                </Button>
            </>
        );
    if (session.isRunning)
        return (
            <>
                <Button
                    decides
                    key="stop"
                    variant="rec"
                    icon="stop"
                    busy={recording.stop.busy}
                    onClick={() => recording.stop.run()}
                    {...tooltip(can.stop.label, "Mayús S")}
                >
                    Detener
                </Button>
                <Button
                    decides
                    key="pause"
                    icon={state === "PAUSED" ? "play" : "pause"}
                    busy={recording.pause.busy}
                    onClick={() => recording.pause.run()}
                    {...tooltip(can.pause.label, "P")}
                >
                    {state === "PAUSED" ? "Reanudar" : "Pausar"}
                </Button>
                <Button
                    key="take"
                    icon="flag"
                    busy={recording.goodTake.busy}
                    onClick={() => recording.goodTake.run()}
                    {...tooltip(can.goodTake.label, "B")}
                >
                    Toma buena
                </Button>
            </>
        );
    if (state === "READY_TO_EDIT" && session.session)
        return (
            <>
                <Button key="new" onClick={preparation.beginAnew}>
                    Nueva sesión
                </Button>
                <Link
                    className={buttonClass({ variant: "primary" })}
                    to={addresses.recording(session.session.id)}
                >
                    Ver la toma
                </Link>
            </>
        );
    return null;
}
