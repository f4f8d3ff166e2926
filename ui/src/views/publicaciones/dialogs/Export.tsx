import { useEffect, useState } from "react";
import type { MeasuredBlock, PublicationExport } from "../../../api/contracts";
import { type RpcError, rpc } from "../../../api/rpc";
import { toBase64 } from "../../../features/files/base64";
import { copyLater } from "../../../features/files/copy";
import { SavedFile } from "../../../features/files/SavedFile";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { Dialog } from "../../../kit/Dialog";
import { Notice } from "../../../kit/Notice";
import { Spinner } from "../../../kit/Progress";
import { Counter } from "../editor/Counter";
import { useDesk } from "../editor/desk";

const formats = { txt: "Texto (.txt)", md: "Markdown (.md)", docx: "Word (.docx)" };
type Format = keyof typeof formats;

// Composed anew each time, so that nothing leaves that isn't cleared as it is now.
const compose = (id: string, format: "TEXT" | "MARKDOWN" = "TEXT") =>
    rpc("editorial.publication_export", { piece_id: id, format });

function useCopy(id: string) {
    return useAction(async (label: string, part: (text: PublicationExport) => string) => {
        let state = "";
        const copied = compose(id).then((text) => {
            if (text.draft) state = " (borrador)";
            return part(text);
        });
        if (await copyLater(copied)) notify.ok(`Copiado al portapapeles: ${label}${state}`);
    });
}

function Refusal({ error, onReview }: { error: RpcError; onReview?: () => void }) {
    const isBlocking = error.code === "REVIEW_REQUIRED" || error.code === "PRIVACY_BLOCKED";
    return (
        <Notice
            tone={isBlocking ? "block" : "warn"}
            title={error.message}
            recovery={error.recovery}
            action={onReview && <Button onClick={onReview}>Ir a Revisión</Button>}
        />
    );
}

const partOf = ({ heading, text }: MeasuredBlock) => (heading ? `${heading}\n${text}`.trim() : text);

type PartsProps = { text: PublicationExport; copy: ReturnType<typeof useCopy> };

function Parts({ text, copy }: PartsProps) {
    return (
        <section aria-label="Fragmentos de la pieza">
            <h3>Fragmentos de la pieza</h3>
            <ol className="pub-preview">
                {text.items.map((block, index) => (
                    // biome-ignore lint/suspicious/noArrayIndexKey: closings have nothing but their place
                    <li key={index}>
                        {block.heading && <strong>{block.heading}</strong>}
                        {block.text && <p>{block.text}</p>}
                        <small>
                            <span>{block.label}</span>
                            <Counter characters={block.chars} limit={block.limit} />
                            {text.items.length > 1 && (
                                <Button
                                    size="sm"
                                    aria-label={`Copiar ${block.label}`}
                                    onClick={() => copy.run(block.label, ({ items }) => partOf(items[index]))}
                                >
                                    Copiar
                                </Button>
                            )}
                        </small>
                    </li>
                ))}
            </ol>
        </section>
    );
}

type Props = { onClose: () => void; onReview: () => void };

// The text as it leaves the studio, to be copied or saved. Nothing is published here.
export function Export({ onClose, onReview }: Props) {
    const { draft, flush } = useDesk();
    const { piece, rules } = draft.stored;
    const copy = useCopy(piece.id);
    const [saved, setSaved] = useKept<{ path: string; fingerprint: string } | null>(
        `exportada ${piece.id}`,
        null,
    );
    const [isStored, setIsStored] = useState(false);
    const storing = useAction(() => flush().then(() => setIsStored(true)), { quiet: true });
    // biome-ignore lint/correctness/useExhaustiveDependencies: what was typed is stored once, when this opens
    useEffect(() => void storing.run(), []);
    const text = useMethod(
        "editorial.publication_export",
        isStored ? { piece_id: piece.id, format: "TEXT" } : null,
        { changes: ["piece", "script", "source", "conflict", "review_event"], isFleeting: true },
    );

    const save = useAction(async (format: Format) => {
        const composed = await compose(piece.id, format === "md" ? "MARKDOWN" : "TEXT");
        let content = new Blob([composed.content]);
        if (format === "docx") {
            const { writePublication } = await import("./word");
            content = await writePublication(composed, rules);
        }
        const { fingerprint } = composed;
        const { path } = await rpc("editorial.publication_export_save", {
            piece_id: piece.id,
            extension: format,
            content_b64: await toBase64(content),
            fingerprint,
        });
        setSaved({ path, fingerprint });
        notify.ok("Archivo guardado", path);
    });

    return (
        <Dialog
            open
            wide
            title="Copiar o exportar"
            onClose={onClose}
            footer={<Button onClick={onClose}>Cerrar</Button>}
        >
            <div className="vm-stack">
                {storing.error && <Refusal error={storing.error} />}
                {text.error && (
                    <Refusal
                        error={text.error}
                        onReview={text.error.code === "REVIEW_REQUIRED" ? onReview : undefined}
                    />
                )}
                {!text.data && !text.error && !storing.error && <Spinner label="Componiendo la pieza…" />}
                {text.data && !text.error && (
                    <>
                        {text.data.draft ? (
                            <Notice
                                tone="warn"
                                title="Borrador de trabajo: falta la firma de revisión"
                                body={`${text.data.draft_reasons.join(" ")} Los archivos se guardan con «-BORRADOR» en el nombre.`}
                            />
                        ) : (
                            <Notice
                                tone="ok"
                                title="Texto revisado y firmado"
                                body="Es el texto que aprobaste. Vellamor no publica nada: copia o exporta y publícalo tú."
                            />
                        )}
                        <section aria-label="Formatos de salida" className="vm-row">
                            <Button
                                variant="primary"
                                icon="copy"
                                busy={copy.busy}
                                onClick={() => copy.run("Texto", ({ publishable }) => publishable)}
                            >
                                {text.data.replies.length > 0 ? "Copiar el post" : "Copiar todo"}
                            </Button>
                            {Object.entries(formats).map(([format, label]) => (
                                <Button
                                    key={format}
                                    icon="download"
                                    disabled={save.busy}
                                    onClick={() => save.run(format as Format)}
                                >
                                    {label}
                                </Button>
                            ))}
                        </section>
                        {saved && (
                            <SavedFile
                                title="Archivo guardado"
                                paths={[saved.path]}
                                isCurrent={saved.fingerprint === text.data.fingerprint}
                            />
                        )}
                        <Parts text={text.data} copy={copy} />
                    </>
                )}
            </div>
        </Dialog>
    );
}
