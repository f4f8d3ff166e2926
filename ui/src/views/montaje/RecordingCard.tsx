import { useState } from "react";
import { useNavigate } from "react-router";
import { mediaUrl } from "../../api/connection";
import type { SessionSummary } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { Badge } from "../../kit/Badge";
import { IconButton } from "../../kit/Button";
import { Card } from "../../kit/Card";
import { FormDialog } from "../../kit/Dialog";
import { Input } from "../../kit/Field";
import { count, formatDate, formatDuration } from "../../kit/format";
import { addresses } from "../../labels/addresses";
import { sessionStates } from "../../labels/recording";

type Props = { session: SessionSummary };

function Rename({ session: { id, title }, onClose }: Props & { onClose: () => void }) {
    const [name, setName] = useState(title);
    const rename = useAction(async () => {
        await rpc("media.session_rename", { session_id: id, title: name });
        onClose();
    });
    return (
        <FormDialog
            open
            title="Cambiar el nombre de la grabación"
            confirmLabel="Cambiar"
            disabled={!name.trim()}
            busy={rename.busy}
            onSubmit={rename.run}
            onClose={onClose}
        >
            <Input
                label="Nombre"
                hint="Su carpeta conserva el que tiene."
                maxLength={200}
                value={name}
                onChange={({ target }) => setName(target.value)}
            />
        </FormDialog>
    );
}

function madeOf({ has_transcript: isTranscribed, clip_candidates: clips, pieces }: SessionSummary) {
    const made = [
        isTranscribed && "Transcrita",
        clips > 0 && count(clips, "clip propuesto", "clips propuestos"),
        pieces > 0 && count(pieces, "pieza", "piezas"),
    ].filter(Boolean);
    return made.length > 0 ? made.join(" · ") : "Sin montar";
}

export function RecordingCard({ session }: Props) {
    const { id, title, state, started_at: start, duration_ns: duration } = session;
    const navigate = useNavigate();
    const [isRenaming, setIsRenaming] = useState(false);
    const isReady = state === "READY_TO_EDIT";
    const picture = useMethod("media.session_picture", isReady ? { session_id: id } : null, { changes: [] });
    return (
        <Card
            icon="camera"
            title={title}
            picture={picture.data && <img src={mediaUrl(picture.data)} alt="" loading="lazy" />}
            // One that hasn't ended goes on in the studio.
            onOpen={() => navigate(isReady ? addresses.recording(id) : addresses.runningRecording(id))}
            aside={
                isReady && (
                    <IconButton
                        size="sm"
                        icon="pen"
                        label={`Cambiar el nombre de «${title}»`}
                        onClick={() => setIsRenaming(true)}
                    />
                )
            }
            footer={isReady ? madeOf(session) : <Badge>{sessionStates[state]}</Badge>}
        >
            <p className="muted">
                {formatDate(start, { time: true })} · {formatDuration(duration)}
            </p>
            {isRenaming && <Rename session={session} onClose={() => setIsRenaming(false)} />}
        </Card>
    );
}
