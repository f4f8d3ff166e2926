import { useState } from "react";
import { Link } from "react-router";
import type { ContentPiece, PiecePatch } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { ProjectField } from "../../../features/projects/ProjectField";
import { StatusChip } from "../../../features/review/StatusChip";
import { notify } from "../../../hooks/notify";
import { tellWhile } from "../../../hooks/tellWhile";
import { useAction } from "../../../hooks/useAction";
import { useMethod } from "../../../hooks/useMethod";
import { useOnward } from "../../../hooks/useOnward";
import { useSavedText } from "../../../hooks/useSavedText";
import { useSavedValue } from "../../../hooks/useSavedValue";
import { Badge } from "../../../kit/Badge";
import { Button, buttonClass } from "../../../kit/Button";
import { DateField } from "../../../kit/DateField";
import { Dialog } from "../../../kit/Dialog";
import { Input } from "../../../kit/Field";
import { formatDate } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { Notice } from "../../../kit/Notice";
import { FieldsOf } from "../../../kit/unread";
import { addresses } from "../../../labels/addresses";
import { isPlanned, pieceKinds, whereToOpen, workflowStatuses } from "../../../labels/pieces";
import { StatusField } from "../StatusField";
import { TagsField } from "../TagsField";
import { Dependencies } from "./Dependencies";
import { PieceHistory } from "./PieceHistory";

function Fields({ piece, reload }: { piece: ContentPiece; reload: () => Promise<unknown> }) {
    const { id } = piece;
    const save = async (patch: PiecePatch, told: string) => {
        await rpc("library.piece_update", { id, patch });
        await reload();
        notify.ok(told);
    };
    const change = useAction(save);
    const title = useSavedText(`piece ${id} título`, piece.title, async (text) => {
        const typed = text.trim();
        if (typed && typed !== piece.title) await save({ title: typed }, "Título guardado");
    });
    const day = useSavedValue(`piece ${id} fecha`, piece.scheduled_for, (wanted) =>
        save({ scheduled_for: wanted ?? "" }, wanted ? "Fecha guardada" : "Fecha quitada"),
    );
    return (
        <div className="archive-fields">
            <Input
                label="Título"
                maxLength={200}
                error={!title.value.trim() && "Sin un título nuevo, se queda el que tenía."}
                {...title}
            />
            <StatusField
                label="Estado"
                hint="«Aprobada» la fija tu firma en Revisión; «Exportada», una exportación validada."
                value={piece.status}
                disabled={change.busy}
                onChange={(status) => change.run({ status }, `Estado: ${workflowStatuses[status]}`)}
            />
            <FieldsOf value={id}>
                <DateField
                    label="Fecha planificada"
                    hint="Agenda local. Vellamor no publica por ti."
                    {...day}
                />
            </FieldsOf>
            <ProjectField
                isFiled
                hint={piece.session_id ? "Se queda donde está su grabación." : undefined}
                disabled={change.busy || Boolean(piece.session_id)}
                value={piece.project_id}
                onChange={(project) => change.run({ project_id: project }, "Pieza movida a otro proyecto")}
            />
            <TagsField
                record={`piece ${id}`}
                tags={piece.tags}
                onSave={(tags) => save({ tags }, "Etiquetas guardadas")}
            />
        </div>
    );
}

function Actions({ piece, onClose }: { piece: ContentPiece; onClose: () => void }) {
    const { id } = piece;
    const [isAsked, setIsAsked] = useState(false);
    const next = whereToOpen(piece);
    const goOn = useOnward();
    const write = useAction(async () => goOn(whereToOpen(await rpc("editorial.piece_write", { id })).to));
    const duplicate = useAction(async () => {
        await rpc("library.piece_duplicate", { id });
        notify.ok(
            "Pieza duplicada",
            "Reutiliza el mismo guion y la misma sesión; la copia vuelve a «sin evaluar».",
        );
    });
    const restore = useAction(async () => {
        await rpc("library.piece_undelete", { id });
        notify.ok("Pieza restaurada");
    });
    const remove = useAction(async () => {
        await rpc("library.piece_delete", { id });
        tellWhile(
            `papelera ${id}`,
            {
                tone: "ok",
                title: "Pieza en la papelera",
                body: `«${piece.title}» se conserva entera.`,
                action: { label: "Restaurar", run: restore.run },
            },
            {
                changes: ["piece"],
                isTrue: async () => (await rpc("library.trashed_pieces")).some((other) => other.id === id),
            },
        );
        onClose();
    });
    return (
        <>
            <div className="vm-row">
                {next.to !== addresses.piece(id) && (
                    <Link to={next.to} className={buttonClass({ variant: "primary" })}>
                        {next.label}
                    </Link>
                )}
                {isPlanned(piece) && (
                    <Button variant="primary" icon="pen" busy={write.busy} onClick={write.run}>
                        Escribir
                    </Button>
                )}
                <Button busy={duplicate.busy} onClick={duplicate.run}>
                    Duplicar
                </Button>
                {isAsked ? (
                    <>
                        <Button variant="danger" busy={remove.busy} onClick={remove.run}>
                            Confirmar eliminación
                        </Button>
                        <Button onClick={() => setIsAsked(false)}>Cancelar</Button>
                    </>
                ) : (
                    <Button icon="trash" onClick={() => setIsAsked(true)}>
                        Eliminar pieza…
                    </Button>
                )}
            </div>
            {isAsked && (
                <Notice
                    tone="warn"
                    title="La pieza pasa a la papelera"
                    body="Deja de aparecer, con su montaje y su revisión, pero no se borra nada. Puedes restaurarla entera desde «Mantenimiento › Papelera». La grabación original y las exportaciones siguen en su sitio."
                />
            )}
        </>
    );
}

// All that there is to know about a piece, and where its work goes on.
export function PieceDialog({ id, onClose }: { id: string; onClose: () => void }) {
    const piece = useMethod("store.piece", { id }, { changes: ["piece"] });
    return (
        <Dialog open wide title={piece.data?.title ?? "Pieza"} onClose={onClose}>
            <Loaded from={piece} label="Cargando pieza…">
                {(data) => (
                    <div className="vm-stack">
                        <div className="vm-row">
                            <Badge tone="outline">{pieceKinds[data.kind].label}</Badge>
                            <StatusChip status={data.review_status} />
                            {data.derived_from_piece_id && (
                                <Badge icon="layers">Derivada de una sesión</Badge>
                            )}
                            <span className="muted">
                                Actualizada el {formatDate(data.updated_at, { time: true })}
                            </span>
                        </div>
                        <Fields piece={data} reload={piece.refetch} />
                        <Actions piece={data} onClose={onClose} />
                        <Dependencies id={id} />
                        <PieceHistory id={id} />
                    </div>
                )}
            </Loaded>
        </Dialog>
    );
}
