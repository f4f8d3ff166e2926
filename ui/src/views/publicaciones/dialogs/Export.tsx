import { useEffect } from "react";
import type { MeasuredBlock, PublicationExport } from "../../../api/contracts";
import { type RpcError, rpc } from "../../../api/rpc";
import { toBase64 } from "../../../features/files/base64";
import { copyLater } from "../../../features/files/copy";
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

async function copy(text: string, label: string) {
    if (await copyLater(Promise.resolve(text))) notify.ok(`${label} copiado al portapapeles`);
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

type PartsProps = { text: PublicationExport };

function Parts({ text }: PartsProps) {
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
                                    onClick={() => copy(partOf(block), block.label)}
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
    const compose = (format: "TEXT" | "MARKDOWN") =>
        rpc("editorial.publication_export", { piece_id: piece.id, format });
    const [path, setPath] = useKept<string | null>(`exportada ${piece.id}`, null);
    const stored = useAction(flush, { quiet: true });
    // biome-ignore lint/correctness/useExhaustiveDependencies: what was typed is stored once, when this opens
    useEffect(() => void stored.run(), []);
    const text = useMethod(
        "editorial.publication_export",
        { piece_id: piece.id, format: "TEXT" },
        { changes: ["piece", "script", "source", "conflict", "review_event"], isFleeting: true },
    );

    const save = useAction(async (format: Format) => {
        // Composed anew, so that nothing leaves that isn't cleared as it is now.
        const composed = await compose(format === "md" ? "MARKDOWN" : "TEXT");
        let content = new Blob([composed.content]);
        if (format === "docx") {
            const { writePublication } = await import("./word");
            content = await writePublication(composed, rules.multi_unit);
        }
        const saved = await rpc("editorial.publication_export_save", {
            piece_id: piece.id,
            extension: format,
            content_b64: await toBase64(content),
        });
        setPath(saved.path);
        notify.ok("Archivo guardado", saved.path);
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
                {stored.error && <Refusal error={stored.error} />}
                {text.error && (
                    <Refusal
                        error={text.error}
                        onReview={text.error.code === "REVIEW_REQUIRED" ? onReview : undefined}
                    />
                )}
                {!text.data && !text.error && <Spinner label="Componiendo la pieza…" />}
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
                                onClick={() => copy(text.data.publishable, "Texto")}
                            >
                                Copiar todo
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
                        {path && (
                            <Notice
                                tone="ok"
                                title="Archivo guardado"
                                body={<span className="mono">{path}</span>}
                            />
                        )}
                        <Parts text={text.data} />
                    </>
                )}
            </div>
        </Dialog>
    );
}
