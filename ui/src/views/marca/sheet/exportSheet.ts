import type {
    BrandExport,
    BrandExportKind,
    BrandState,
    KitDerivation,
    SlidePresets,
} from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { drawLogo, fetchLogo, logoPng } from "../../../features/brand/logoPicture";
import { sendFile } from "../../../features/files/sendFile";
import { encodeCanvas } from "../../../features/slides/export/png";
import { loadSlideFonts } from "../../../features/slides/fonts";
import { logoSource } from "../samples/useLogo";

const variantNames = { COLOR: "color", MONO: "monocromo", NEGATIVE: "negativo" };

async function logoFiles({ logos, imported_logo: own }: KitDerivation): Promise<[string, Blob][]> {
    const files: [string, Blob][] = [];
    for (const { variant, svg, width, height } of logos?.variants ?? [])
        files.push([`logotipo-${variantNames[variant]}.png`, await logoPng(svg, (2048 * height) / width)]);
    if (logos) files.push(["monograma.png", await logoPng(logos.mark.svg, 1024)]);
    else if (own?.format === "SVG")
        files.push(["logotipo.png", await logoPng(await fetchLogo(own.path, true), 1024)]);
    return files;
}

async function pictureOfLogo(derived: KitDerivation) {
    const source = await logoSource(derived);
    if (!source) return null;
    const canvas = await drawLogo(source, 512);
    const file = await encodeCanvas(canvas, "image/png");
    return { bytes: new Uint8Array(await file.arrayBuffer()), width: canvas.width, height: canvas.height };
}

// All files show the brand as it was saved when the export began, whatever is saved meanwhile.
export async function exportSheet(state: BrandState, presets: SlidePresets, tell: (step: string) => void) {
    tell("Preparando…");
    const { batch_id, kit, kit_revision: revision } = await rpc("brand.sheet_begin", {});
    tell("Preparando logotipos…");
    const derived = await rpc("brand.derive", { kit });
    const pictures = await logoFiles(derived);
    tell("Componiendo el PDF…");
    const { composeSheet } = await import("./compose");
    const sheet = await composeSheet({
        derived,
        revision,
        registryNotice: state.registry_notice,
        hasConsent: state.name_consent,
        presets,
        slideFonts: await loadSlideFonts(),
        logo: await pictureOfLogo(derived),
        date: new Date(),
    });
    tell("Guardando en el proyecto…");
    const send = (kind: BrandExportKind, file_name: string, file: Blob) =>
        sendFile<BrandExport>(file, {
            area: "brand",
            begin: () => rpc("brand.sheet_file_begin", { batch_id, kind, file_name }),
            commit: (args) => rpc("brand.sheet_file_commit", args),
        });
    await send("PDF", "hoja-de-marca.pdf", new Blob([sheet as BlobPart], { type: "application/pdf" }));
    for (const [name, file] of pictures) await send("PNG", name, file);
    return rpc("brand.sheet_finish", { batch_id });
}
