import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { ALL_LISTED } from "../../../hooks/wholeLists";
import { FormDialog } from "../../../kit/Dialog";
import { Input, Select } from "../../../kit/Field";
import { takeFocus } from "../../../kit/focus";
import { formatDate, formatLength } from "../../../kit/format";
import { inForce } from "../../../kit/inForce";
import { Loaded } from "../../../kit/Loaded";
import { Notice } from "../../../kit/Notice";

type Props = { onCreated: (id: string) => void; onClose: () => void };

export function FromTranscript({ onCreated, onClose }: Props) {
    const sessions = useMethod(
        "store.session_summaries",
        { limit: ALL_LISTED },
        { changes: ["session", "transcript"] },
    );
    const transcribed = sessions.data
        ?.filter((session) => session.has_transcript)
        .map(({ id, title, started_at: start, duration_ns: length }) => ({
            value: id,
            label: `${title} · ${formatDate(start, { time: true })} · ${formatLength(length / 1e9)}`,
        }));
    const [kept, setDraft] = useKept("guion desde una transcripción", { session: "", title: "" });
    const draft = { ...kept, session: inForce(kept.session, transcribed) };
    const reuse = useAction(async () => {
        const { script, warnings } = await rpc("editorial.reuse_transcript", {
            session_id: draft.session,
            title: draft.title.trim() || undefined,
        });
        for (const warning of warnings) notify.info("Reutilización de charla", warning);
        setDraft({ session: "", title: "" });
        onCreated(script.id);
    });
    return (
        <FormDialog
            open
            title="Guion desde una transcripción"
            confirmLabel="Crear guion"
            disabled={!draft.session}
            busy={reuse.busy}
            onSubmit={() => reuse.run()}
            onCancel={() => {
                setDraft({ session: "", title: "" });
                onClose();
            }}
            onClose={onClose}
        >
            <p className="muted">
                Convierte la transcripción de una sesión o de una charla importada en un borrador. El texto es
                literal y cada bloque conserva su tramo de vídeo de origen.
            </p>
            <Loaded from={sessions} label="Buscando transcripciones…">
                {() => {
                    if (!transcribed?.length)
                        return (
                            <Notice
                                title="Todavía no hay transcripciones"
                                body="Graba una sesión en Plató o importa una charla en Montaje y transcríbela. Después podrás reutilizarla aquí."
                            />
                        );
                    return (
                        <>
                            <Select
                                label="Transcripción"
                                ref={takeFocus}
                                placeholder="Elige una sesión"
                                options={transcribed}
                                value={draft.session}
                                onChange={({ target }) => setDraft({ ...draft, session: target.value })}
                            />
                            <Input
                                label="Título del guion (opcional)"
                                maxLength={200}
                                value={draft.title}
                                onChange={({ target }) => setDraft({ ...draft, title: target.value })}
                            />
                        </>
                    );
                }}
            </Loaded>
        </FormDialog>
    );
}
