import type {
    Deck,
    DeckExportFile,
    ExportFinishResult,
    ExportFormat,
    PreflightSummary,
} from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { sendFile } from "../../../features/files/sendFile";
import { ExportedPictures } from "../../../features/slides/export/pictures";
import { renderSlidePng } from "../../../features/slides/export/png";
import type { SlideFonts } from "../../../features/slides/fonts";
import { layoutDeck, visibleSlides } from "../../../features/slides/layout";
import type { DeckResources } from "../../../features/slides/useDeckResources";

export type Wanted = { png: boolean; pngScale: number; pdf: boolean; pptx: boolean };

export const usualFormats: Wanted = { png: true, pngScale: 2, pdf: true, pptx: true };

export type Progress = {
    step: string;
    // Of the whole.
    share: number;
    // Once there is one, with what has arrived in it.
    folder: string | null;
    files: number;
};

export const beginning: Progress = { step: "Guardando", share: 0, folder: null, files: 0 };

export type ExportOrder = {
    deck: Deck;
    wanted: Wanted;
    isFinal: boolean;
    summary: PreflightSummary;
    fonts: SlideFonts;
    resources: DeckResources;
};

// Lets the page show how far it is and hear the user, however hard the next step is.
function pause() {
    return new Promise<void>((goOn) => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => {
            port1.close();
            goOn();
        };
        port2.postMessage(null);
    });
}

const PRESENTATION = "application/vnd.openxmlformats-officedocument.presentationml.presentation";

// Images that are encoded and sent while the next are drawn. Large ones go one by one: they fill the memory.
const MOST_ON_THEIR_WAY = 4;
const LARGE_PIXELS = 2 ** 25;

// "03 Portada"
function nameOf(name: string, index: number, count: number) {
    const digits = Math.max(2, String(count).length);
    return `${String(index + 1).padStart(digits, "0")} ${name.trim() || "Lámina"}`;
}

// Draws the visible slides of a deck into files and hands them over, one after another. A stop is heard before each slide.
export async function exportDeck(
    { deck, wanted, isFinal, summary, fonts, resources }: ExportOrder,
    stop: AbortSignal,
    tell: (progress: Progress) => void,
): Promise<ExportFinishResult> {
    const slides = visibleSlides(deck);
    const total = (wanted.png ? slides.length : 0) + Number(wanted.pdf) + Number(wanted.pptx) + 1;
    let now = beginning;
    let finished = 0;
    const report = (change: Partial<Progress>) => {
        now = { ...now, ...change };
        tell(now);
    };
    const pace = async () => {
        await pause();
        stop.throwIfAborted();
    };
    const begin = async (step: string) => {
        report({ step, share: finished / total });
        await pace();
    };

    await begin("Empezando la exportación");
    const { batch_id, dir } = await rpc("slides.export_begin", {
        deck_id: deck.id,
        revision: deck.revision,
        final_export: isFinal,
    });
    report({ folder: dir });
    async function send(format: ExportFormat, name: string, content: Blob) {
        stop.throwIfAborted();
        await sendFile<DeckExportFile>(content, {
            area: "slides",
            begin: () => rpc("slides.export_file_begin", { batch_id, format, file_name: name }),
            commit: (args) => rpc("slides.export_file_commit", args),
        });
        finished++;
        report({ files: now.files + 1, share: finished / total });
    }

    const laidOut = layoutDeck(deck, resources.res, fonts, "export");
    const pictures = new ExportedPictures(resources.images);
    if (wanted.png) {
        const { width, height } = deck.format;
        const most = width * height * wanted.pngScale ** 2 > LARGE_PIXELS ? 1 : MOST_ON_THEIR_WAY;
        const sent: Promise<void>[] = [];
        try {
            for (const [index, slide] of laidOut.entries()) {
                await begin(`Lámina ${index + 1} de ${slides.length} (PNG)`);
                await sent.at(-most);
                const shown = await pictures.ofSlide(slide, wanted.pngScale);
                const name = nameOf(slides[index].name, index, slides.length);
                const sending = renderSlidePng(slide, wanted.pngScale, fonts, shown).then((file) =>
                    send("PNG", name, file),
                );
                // It is awaited later, which is no reason to call its failure unheard.
                sending.catch(() => {});
                sent.push(sending);
            }
            await Promise.all(sent);
        } finally {
            await Promise.allSettled(sent);
        }
    }
    if (wanted.pdf) {
        await begin("Componiendo el PDF");
        const { buildPdf } = await import("../../../features/slides/export/pdf");
        const bytes = await buildPdf(deck.title, laidOut, fonts, pictures.shown, pace);
        await send("PDF", deck.title, new Blob([bytes as BlobPart], { type: "application/pdf" }));
    }
    if (wanted.pptx) {
        await begin("Componiendo el PPTX editable");
        const { buildPptx } = await import("../../../features/slides/export/pptx");
        const bytes = await buildPptx(deck, resources.res, fonts, pictures.shown, pace);
        await send("PPTX", deck.title, new Blob([bytes as BlobPart], { type: PRESENTATION }));
    }
    await begin("Comprobando los archivos");
    const result = await rpc("slides.export_finish", { batch_id, preflight: summary });
    report({ step: "Exportación verificada", share: 1 });
    return result;
}
