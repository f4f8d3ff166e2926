import type { AspectPreset, ContentPiece, RecordingSession, ReviewStatus } from "../../../api/contracts";
import { StatusChip } from "../../../features/review/StatusChip";
import { Button } from "../../../kit/Button";
import { Input } from "../../../kit/Field";
import { Panel } from "../../../kit/Page";
import { Checkbox } from "../../../kit/Toggle";
import { formats } from "../../../labels/formats";
import { tellApart } from "../../../labels/pieces";
import { CutOff } from "./CutOff";
import type { Files, Wanted } from "./request";

const files: Record<keyof Files, string> = {
    burn_subtitles: "Subtítulos incrustados en el vídeo",
    write_srt: "Subtítulos SRT",
    write_vtt: "Subtítulos VTT",
    write_cover: "Portada (JPG)",
    write_companion_text: "Texto acompañante con referencias y conflictos de intereses",
};

// What was ticked last stands at the end.
function toggled<Value>(chosen: Value[], value: Value, isChosen: boolean) {
    const others = chosen.filter((other) => other !== value);
    return isChosen ? [...others, value] : others;
}

type Props = {
    pieces: ContentPiece[];
    current: ContentPiece;
    reviewStatus: ReviewStatus;
    wanted: Wanted;
    session: RecordingSession;
    onChange: (change: Partial<Wanted>) => void;
    onPiece: (id: string) => void;
};

// Which pieces go out, in which formats and with what beside them.
export function Wishes({ pieces, current, reviewStatus, wanted, session, onChange, onPiece }: Props) {
    const notes = tellApart(pieces);
    return (
        <Panel title="Qué exportar">
            <div className="export-groups">
                <fieldset className="export-group">
                    <legend>Piezas</legend>
                    {pieces.map(({ id, title }) => (
                        <div key={id} className="export-piece">
                            <Checkbox
                                label={
                                    <>
                                        {title} <span className="muted">{notes.get(id)}</span>
                                    </>
                                }
                                checked={wanted.pieces.includes(id)}
                                onCheckedChange={(isChosen) =>
                                    onChange({ pieces: toggled(wanted.pieces, id, isChosen) })
                                }
                            />
                            {id === current.id ? (
                                <StatusChip status={reviewStatus} />
                            ) : (
                                <Button size="sm" variant="ghost" onClick={() => onPiece(id)}>
                                    Ver su revisión<span className="sr-only">: {title}</span>
                                </Button>
                            )}
                        </div>
                    ))}
                </fieldset>
                <fieldset className="export-group">
                    <legend>Formatos</legend>
                    {(Object.keys(formats) as AspectPreset[]).map((aspect) => {
                        const { label, width, height } = formats[aspect];
                        return (
                            <Checkbox
                                key={aspect}
                                label={
                                    <>
                                        {label}{" "}
                                        <span className="mono muted">
                                            {width}×{height}
                                        </span>
                                    </>
                                }
                                checked={wanted.aspects.includes(aspect)}
                                onCheckedChange={(isChosen) =>
                                    onChange({ aspects: toggled(wanted.aspects, aspect, isChosen) })
                                }
                            />
                        );
                    })}
                    {pieces
                        .filter(({ id }) => wanted.pieces.includes(id))
                        .map((piece) => (
                            <CutOff
                                key={piece.id}
                                piece={piece}
                                session={session}
                                aspects={wanted.aspects}
                                isOnly={wanted.pieces.length === 1}
                            />
                        ))}
                </fieldset>
                <fieldset className="export-group">
                    <legend>Archivos</legend>
                    {(Object.keys(files) as (keyof Files)[]).map((file) => (
                        <Checkbox
                            key={file}
                            label={files[file]}
                            checked={wanted.files[file]}
                            onCheckedChange={(isChosen) =>
                                onChange({ files: { ...wanted.files, [file]: isChosen } })
                            }
                        />
                    ))}
                </fieldset>
                {wanted.pieces.length * wanted.aspects.length > 1 && (
                    <Input
                        label="Nombre del lote"
                        placeholder="Lote"
                        hint="Se crea una carpeta con todas las piezas y una lista de lo que contiene."
                        value={wanted.batchName}
                        onChange={(event) => onChange({ batchName: event.target.value })}
                    />
                )}
                <p className="vm-field__hint">
                    Los vídeos son MP4, a 30 imágenes por segundo. Vellamor no publica nada: los archivos
                    quedan en la carpeta de exportaciones del proyecto.
                </p>
            </div>
        </Panel>
    );
}
