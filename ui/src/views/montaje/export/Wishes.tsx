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
export function toggled<Value>(chosen: Value[], value: Value, isChosen: boolean) {
    const others = chosen.filter((other) => other !== value);
    return isChosen ? [...others, value] : others;
}

type Props = {
    pieces: ContentPiece[];
    current: ContentPiece;
    // Of the pieces that are ticked, as far as they are known.
    reviewStatus: Map<string, ReviewStatus>;
    wanted: Wanted;
    session: RecordingSession;
    onTick: (piece: string, isChosen: boolean) => void;
    onAspects: (piece: string, aspects: AspectPreset[]) => void;
    onChange: (change: Partial<Pick<Wanted, "files" | "batchName">>) => void;
    onPiece: (id: string) => void;
};

type FormatsProps = {
    piece: ContentPiece;
    aspects: AspectPreset[];
    isOnly: boolean;
    session: RecordingSession;
    onChange: (aspects: AspectPreset[]) => void;
};

function Formats({ piece, aspects, isOnly, session, onChange }: FormatsProps) {
    return (
        <fieldset className="export-group">
            <legend>{isOnly ? "Formatos" : `Formatos de «${piece.title}»`}</legend>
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
                        checked={aspects.includes(aspect)}
                        onCheckedChange={(isChosen) => onChange(toggled(aspects, aspect, isChosen))}
                    />
                );
            })}
            <CutOff piece={piece} session={session} aspects={aspects} isOnly={isOnly} />
        </fieldset>
    );
}

// Which pieces go out, each in which formats and with what beside it.
export function Wishes({
    pieces,
    current,
    reviewStatus,
    wanted,
    session,
    onTick,
    onAspects,
    onChange,
    onPiece,
}: Props) {
    const notes = tellApart(pieces);
    const { items, files: chosen } = wanted;
    return (
        <Panel title="Qué exportar">
            <div className="export-groups">
                <fieldset className="export-group">
                    <legend>Piezas</legend>
                    {pieces.map(({ id, title, review_status: status }) => (
                        <div key={id} className="export-piece">
                            <Checkbox
                                label={
                                    <>
                                        {title} <span className="muted">{notes.get(id)}</span>
                                    </>
                                }
                                checked={items.some(({ piece }) => piece === id)}
                                onCheckedChange={(isChosen) => onTick(id, isChosen)}
                            />
                            <StatusChip status={reviewStatus.get(id) ?? status} />
                            {id !== current.id && (
                                <Button size="sm" variant="ghost" onClick={() => onPiece(id)}>
                                    Ver sus vídeos<span className="sr-only">: {title}</span>
                                </Button>
                            )}
                        </div>
                    ))}
                </fieldset>
                {items.map(({ piece: id, aspects }) => {
                    const piece = pieces.find((other) => other.id === id);
                    return (
                        piece && (
                            <Formats
                                key={id}
                                {...{ piece, aspects, session }}
                                isOnly={items.length === 1}
                                onChange={(next) => onAspects(id, next)}
                            />
                        )
                    );
                })}
                <fieldset className="export-group">
                    <legend>Archivos</legend>
                    {(Object.keys(files) as (keyof Files)[]).map((file) => (
                        <Checkbox
                            key={file}
                            label={files[file]}
                            checked={chosen[file]}
                            onCheckedChange={(isChosen) =>
                                onChange({ files: { ...chosen, [file]: isChosen } })
                            }
                        />
                    ))}
                </fieldset>
                {items.flatMap(({ aspects }) => aspects).length > 1 && (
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
