import { useRef } from "react";
import type { SessionNotes } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { mergeLines } from "../../hooks/merge";
import { useDocument } from "../../hooks/useDocument";
import { TextArea } from "../../kit/Field";
import { formatDate } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { Notice } from "../../kit/Notice";
import { SaveMark } from "../../kit/SaveMark";

const notesOf = (id: string) => ({
    load: () => rpc("capture.notes_get", { session_id: id }),
    save: ({ text }: SessionNotes, _label: string, before: SessionNotes) =>
        rpc("capture.notes_set", { session_id: id, text, before: before.text }),
    isStored: (reply: unknown): reply is SessionNotes => reply !== null,
    join: (before: SessionNotes, mine: SessionNotes, theirs: SessionNotes) => ({
        ...theirs,
        text: mergeLines(before.text, mine.text, theirs.text),
    }),
});

// What comes from another window leaves the caret where it stands in the text.
function takeIn(field: HTMLTextAreaElement, text: string) {
    const { value, selectionStart, selectionEnd } = field;
    const placeOf = (at: number) =>
        text.startsWith(value.slice(0, at)) ? at : Math.max(0, at + text.length - value.length);
    field.value = text;
    field.setSelectionRange(placeOf(selectionStart), placeOf(selectionEnd));
}

function Editor({ id }: { id: string }) {
    const field = useRef<HTMLTextAreaElement>(null);
    const notes = useDocument("session", id, {
        ...notesOf(id),
        onTaken: (_before, { text }) => void (field.current && takeIn(field.current, text)),
    });
    return (
        <Loaded from={notes} label="Abriendo notas…">
            {({ text, updated_at: savedAt }) => (
                <>
                    <TextArea
                        ref={field}
                        label="Notas de la sesión"
                        rows={12}
                        placeholder="Ideas, recordatorios, cosas que repetir…"
                        hint={
                            savedAt
                                ? `Guardado automáticamente · ${formatDate(savedAt, { time: true })}`
                                : "Se guardan solas mientras escribes."
                        }
                        value={text}
                        onChange={({ target }) =>
                            notes.change("Escribir notas", (stored) => ({ ...stored, text: target.value }))
                        }
                    />
                    {notes.save.state === "failed" && (
                        <SaveMark {...notes.save} onRetry={() => void notes.flush().catch(() => {})} />
                    )}
                </>
            )}
        </Loaded>
    );
}

type Props = {
    sessionId: string | null;
    // Of the scene that is being read.
    sceneNotes: string | undefined;
    // Written for a session that was given up, to go along with the next one.
    waiting: string;
};

export function Notes({ sessionId, sceneNotes, waiting }: Props) {
    return (
        <div className="vm-stack">
            {sceneNotes && (
                <section className="plato-scene-notes">
                    <h2>Notas del guion para improvisar</h2>
                    <p>{sceneNotes}</p>
                </section>
            )}
            {sessionId ? (
                <Editor key={sessionId} id={sessionId} />
            ) : (
                <Notice
                    title="Las notas se guardan con la sesión"
                    body={
                        waiting
                            ? "Las que ya habías escrito pasarán a la próxima que prepares."
                            : "Prepara la grabación para empezar a escribir notas con autoguardado."
                    }
                />
            )}
        </div>
    );
}
