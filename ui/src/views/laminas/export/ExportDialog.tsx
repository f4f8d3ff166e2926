import { useState } from "react";
import { FindingsPanel } from "../../../features/privacy/FindingsPanel";
import { nameOfPlace } from "../../../features/privacy/places";
import { visibleSlides } from "../../../features/slides/layout";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { Dialog } from "../../../kit/Dialog";
import { takeFocus } from "../../../kit/focus";
import { count } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { Notice } from "../../../kit/Notice";
import { Progress as ProgressBar } from "../../../kit/Progress";
import { Checkbox } from "../../../kit/Toggle";
import { useEditor } from "../editing/editor";
import { Formats, scalesOf } from "./Formats";
import { Outcome } from "./Outcome";
import { PieceReview } from "./PieceReview";
import { Report } from "./Report";
import { type Progress, usualFormats, type Wanted } from "./run";
import { UnsearchedPictures } from "./UnsearchedPictures";
import { type Stopped, unfinished, useExport } from "./useExport";
import { type Review, useReview } from "./useReview";

function StopNotice({ error, progress }: Stopped) {
    const rest = progress.folder && unfinished(progress);
    return (
        // It is read first, and "Cancelar", which had the focus, has gone.
        <div tabIndex={-1} ref={takeFocus}>
            <Notice
                tone={error?.code === "PRIVACY_BLOCKED" ? "block" : "warn"}
                title={error?.message ?? "La exportación no ha terminado"}
                recovery={[error?.recovery, rest].filter(Boolean).join(" ")}
            />
        </div>
    );
}

function Running({ step, share }: Progress) {
    return (
        <div className="vm-stack">
            <p role="status">{step}</p>
            <ProgressBar label="Progreso de la exportación" value={share} />
        </div>
    );
}

// What is found counts as seen until something else is found. Pictures that nobody has searched are confirmed each by
// itself.
function useAcknowledgement(review: Review | undefined) {
    const [seen, setSeen] = useState<string | null>(null);
    const items = review?.report.items.filter(({ picture }) => picture === undefined) ?? [];
    const found = JSON.stringify(items);
    const isAsked =
        review !== undefined &&
        !review.report.isBlocked &&
        (items.length > 0 || review.privacy.status === "unavailable");
    return {
        isAsked,
        hasErrors: isAsked && review.report.summary.errors > 0,
        isGiven: isAsked && seen === found,
        give: (isGiven: boolean) => setSeen(isGiven ? found : null),
    };
}

// Stands beside the buttons, which wait for it: below all that was found, nobody would see why they are disabled.
function Acknowledgement({ hasErrors, isGiven, give }: ReturnType<typeof useAcknowledgement>) {
    return (
        <div className="export-acknowledgement">
            <Checkbox
                label={
                    hasErrors
                        ? "He revisado los errores y avisos y quiero exportar igualmente"
                        : "He revisado los avisos"
                }
                description="Quedará anotado junto a los archivos exportados."
                checked={isGiven}
                onCheckedChange={give}
            />
        </div>
    );
}

type ChecksProps = {
    review: Review;
    lookedAt: string[];
    onLookedAt: (paths: string[]) => void;
    wanted: Wanted;
    isLoading: boolean;
    onWant: (change: Partial<Wanted>) => void;
    onReload: () => void;
};

function Checks({ review, wanted, isLoading, lookedAt, onLookedAt, onWant, onReload }: ChecksProps) {
    const { go } = useEditor();
    const { deck, clearance, privacy, report } = review;
    const hasPictures = visibleSlides(deck).some(({ elements }) =>
        elements.some(({ content }) => content.type === "FIGURE" && content.image_path),
    );
    const hasPending = privacy.status === "ok" && privacy.critical + privacy.others > 0;
    // Once the last one is decided, they stay: one may think better of it.
    const [hasFindings, setHasFindings] = useState(hasPending);
    if (hasPending && !hasFindings) setHasFindings(true);
    const places = useMethod("slides.finding_places", hasFindings ? { id: deck.id } : null, {
        changes: ["privacy_finding", "deck", "source", "conflict"],
    });
    const placeOf = (finding: string) => places.data?.find(({ finding_id: id }) => id === finding);
    return (
        <>
            {report.isBlocked && (
                <Notice
                    tone="block"
                    role="status"
                    title="No se puede exportar con datos personales críticos sin revisar"
                    body="Corrige el texto o resuelve cada hallazgo y vuelve a analizar."
                />
            )}
            {hasFindings && (
                <section className="vm-stack" aria-labelledby="datos-titulo">
                    <div className="vm-row">
                        <h3 id="datos-titulo">Posibles datos personales</h3>
                        <Button size="sm" icon="refresh" busy={isLoading} onClick={onReload}>
                            Volver a analizar
                        </Button>
                    </div>
                    <FindingsPanel
                        subject_type="deck"
                        subject_id={deck.id}
                        isExplained
                        unseen={
                            report.items.some(({ picture }) => picture)
                                ? ["las imágenes que tienes que mirar tú"]
                                : []
                        }
                        wayTo={(finding) => {
                            const place = placeOf(finding.id);
                            if (!place?.slide_id) return null;
                            const slide = { id: place.slide_id };
                            return () => go({ slide, elementId: place.id });
                        }}
                        placeOf={(finding) => {
                            const place = placeOf(finding.id);
                            return place && nameOfPlace(place);
                        }}
                    />
                </section>
            )}
            <UnsearchedPictures items={report.items} lookedAt={lookedAt} onLookedAt={onLookedAt} onGo={go} />
            <PieceReview deck={deck} clearance={clearance} onLinked={onReload} />
            <Report report={report} privacy={privacy} onGo={go} />
            {hasPictures && (
                <p className="muted">
                    En las imágenes puede haber datos personales que no se hayan sabido leer: míralas antes de
                    difundir las láminas.
                </p>
            )}
            <Formats format={deck.format} wanted={wanted} onChange={onWant} />
        </>
    );
}

// Says what stands in the way of the deck, then what should be looked at, and exports it.
export function ExportDialog({ onClose }: { onClose: () => void }) {
    const { fonts, resources } = useEditor();
    const review = useReview();
    const { data, isLoading } = review;
    const acknowledgement = useAcknowledgement(data);
    const [lookedAt, setLookedAt] = useState<string[]>([]);
    const isAllLookedAt =
        data?.report.items.every(({ picture }) => !picture || lookedAt.includes(picture)) ?? false;
    const [kept, setKept] = useKept("formatos de exportación", usualFormats);
    const { start, cancel, progress, stopped, result } = useExport();

    const largest = data ? scalesOf(data.deck.format).at(-1) : undefined;
    const wanted = { ...kept, pngScale: Math.min(kept.pngScale, largest ?? 1) };
    const slides = data ? visibleSlides(data.deck).length : 0;
    const canExport =
        slides > 0 &&
        !isLoading &&
        !data?.report.isBlocked &&
        (wanted.png || wanted.pdf || wanted.pptx) &&
        isAllLookedAt &&
        (acknowledgement.isGiven || !acknowledgement.isAsked);

    async function run(isFinal: boolean) {
        if (!data) return;
        const summary = {
            ...data.report.summary,
            acknowledged: acknowledgement.isGiven || lookedAt.length > 0,
        };
        const error = await start({ deck: data.deck, wanted, isFinal, summary, fonts, resources });
        // What was known of the deck holds no longer.
        if (error?.code === "REVIEW_REQUIRED" || error?.code === "CONFLICT") void review.refetch();
    }

    const { can_export_draft: canBeDraft = false, can_export_final: canBeFinal = false } =
        data?.clearance ?? {};
    const draft = { disabled: !canExport || !canBeDraft, onClick: () => run(false) };
    return (
        <Dialog
            open
            wide
            title="Exportar láminas"
            onClose={progress ? cancel : onClose}
            footer={
                result ? (
                    <Button key="close" variant="primary" ref={takeFocus} onClick={onClose}>
                        Cerrar
                    </Button>
                ) : progress ? (
                    <Button key="cancel" ref={takeFocus} onClick={cancel}>
                        Cancelar
                    </Button>
                ) : (
                    <>
                        {acknowledgement.isAsked && <Acknowledgement {...acknowledgement} />}
                        <Button onClick={onClose}>Cancelar</Button>
                        {data?.clearance.linked && <Button {...draft}>Exportar borrador</Button>}
                        {data?.clearance.linked && (
                            <Button
                                variant="primary"
                                disabled={!canExport || !canBeFinal}
                                onClick={() => run(true)}
                            >
                                Exportar versión final
                            </Button>
                        )}
                        {data && !data.clearance.linked && (
                            <Button variant="primary" {...draft}>
                                Exportar {count(slides, "lámina", "láminas")}
                            </Button>
                        )}
                    </>
                )
            }
        >
            {result ? (
                <Outcome result={result} />
            ) : progress ? (
                <Running {...progress} />
            ) : (
                <div className="export-checks">
                    {stopped && <StopNotice {...stopped} />}
                    <Loaded from={review} label="Guardando y revisando el mazo…">
                        {(found) => (
                            <Checks
                                review={found}
                                onWant={(change) => setKept((last) => ({ ...last, ...change }))}
                                onReload={() => void review.refetch()}
                                onLookedAt={setLookedAt}
                                {...{ wanted, isLoading, lookedAt }}
                            />
                        )}
                    </Loaded>
                </div>
            )}
        </Dialog>
    );
}
