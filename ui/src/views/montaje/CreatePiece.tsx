import { useState } from "react";
import type {
    AspectPreset,
    ClipCandidate,
    ContentPiece,
    PieceKind,
    RecordingSession,
    SessionOverview,
    TimeRange,
} from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { requireRead } from "../../hooks/requireRead";
import { useAction } from "../../hooks/useAction";
import { Choices } from "../../kit/Choices";
import { FormDialog } from "../../kit/Dialog";
import { Input } from "../../kit/Field";
import { formatLength } from "../../kit/format";
import { formats } from "../../labels/formats";
import { commonEnd, withoutScraps } from "./newPiece";
import { useShown } from "./useShown";

// What a piece is made of: a clip, or a whole recording; perhaps for a piece that has no list yet.
export type NewPiece = { title: string; range: TimeRange; clip?: ClipCandidate; piece?: ContentPiece };

const usualFormats: Partial<Record<PieceKind, AspectPreset>> = {
    SHORT_VIDEO_VERTICAL: "VERTICAL9X16",
};

// The film of a telephone that was held upright fills an upright picture, and is cut off in any other.
const isUpright = ({ tracks }: RecordingSession) => {
    const pictures = tracks.filter(({ width, height }) => width && height);
    return pictures.length > 0 && pictures.every(({ width, height }) => Number(height) > Number(width));
};

function usualFormat({ clip, piece }: NewPiece, session: RecordingSession): AspectPreset {
    if (clip || (!piece && isUpright(session))) return "VERTICAL9X16";
    return (piece && usualFormats[piece.kind]) ?? "HORIZONTAL16X9";
}

export function wholeRecording({ session, end_ns }: SessionOverview, piece?: ContentPiece): NewPiece {
    return { title: piece?.title ?? session.title, range: { start_ns: 0, end_ns }, piece };
}

const choices = Object.entries(formats).map(([value, { label, width, height }]) => ({
    value: value as AspectPreset,
    label: label,
    description: `${width} × ${height}`,
}));

function Form({
    wanted,
    session,
    onClose,
}: {
    wanted: NewPiece;
    session: RecordingSession;
    onClose: () => void;
}) {
    const { range, clip, piece } = wanted;
    const { show } = useShown();
    const [title, setTitle] = useState(wanted.title);
    const [aspect, setAspect] = useState(() => usualFormat(wanted, session));
    const create = useAction(async () => {
        // One that may not be shown on its own is refused here.
        if (clip && clip.status !== "ACCEPTED")
            await rpc("analysis.candidate_update", { id: clip.id, status: "ACCEPTED" });
        const [cuts, transcript] = await Promise.all([
            rpc("analysis.cuts", { session_id: session.id }),
            rpc("analysis.transcript", { session_id: session.id }),
        ]);
        for (const { id } of cuts) requireRead(id);
        // Sentences that were corrected have no words of their own.
        const words = (transcript?.segments ?? []).flatMap((segment): TimeRange[] =>
            segment.words.length > 0 ? segment.words : [segment],
        );
        const taken = cuts.filter(({ accepted }) => accepted).map((cut) => cut.range);
        const created = await rpc("media.edl_create", {
            session_id: session.id,
            range: clip ? range : { ...range, end_ns: commonEnd(session.tracks, range.end_ns, words) },
            cuts: transcript ? withoutScraps(taken, words) : taken,
            aspect,
            title,
            candidate_id: clip?.id,
            piece_id: piece?.id,
        });
        onClose();
        show({ tab: "editor", piece: created.piece.id });
    });
    return (
        <FormDialog
            open
            title="Crear pieza"
            confirmLabel="Crear pieza"
            busy={create.busy}
            disabled={!title.trim()}
            onSubmit={create.run}
            onClose={onClose}
        >
            <p className="muted">
                {clip ? "Con el clip" : "Con toda la grabación"}, de{" "}
                {formatLength((range.end_ns - range.start_ns) / 1e9)}, sin los cortes que has aceptado.
            </p>
            <Input
                label="Título"
                maxLength={200}
                value={title}
                onChange={({ target }) => setTitle(target.value)}
            />
            <Choices legend="Formato" choices={choices} value={aspect} onChange={setAspect} />
        </FormDialog>
    );
}

// Asks for what a new piece needs, makes it and opens it in the editor.
export function CreatePiece({
    wanted,
    ...rest
}: {
    wanted: NewPiece | null;
    session: RecordingSession;
    onClose: () => void;
}) {
    return wanted && <Form wanted={wanted} {...rest} />;
}
