import { useState } from "react";
import type { BrandExportKind, BrandState, SheetBatch } from "../../../api/contracts";
import { ShowFile } from "../../../features/files/ShowFile";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { formatSize } from "../../../kit/format";
import { Panel } from "../../../kit/Page";
import { exportSheet } from "./exportSheet";

const kinds: Record<BrandExportKind, string> = {
    PDF: "Hoja de marca (PDF)",
    SVG: "Logotipo vectorial",
    PNG: "Logotipo en PNG",
    TOKENS: "Colores y medidas para programas de diseño",
    MANIFEST: "Lista de los archivos",
};

function Result({ dir, files }: SheetBatch) {
    return (
        <div className="vm-stack">
            <p className="marca-path">Guardada en {dir}</p>
            {files[0] && (
                <div className="vm-row">
                    <ShowFile path={files[0].path} />
                </div>
            )}
            <ul className="marca-notes">
                {files.map(({ id, file_name, kind, size_bytes, present }) => (
                    <li key={id}>
                        {file_name}{" "}
                        <span className="muted">
                            {kinds[kind]} · {formatSize(size_bytes)}
                            {!present && " · ya no está en disco"}
                        </span>
                    </li>
                ))}
            </ul>
        </div>
    );
}

export function Sheet({ state, isChanged }: { state: BrandState; isChanged: boolean }) {
    const presets = useMethod("slides.presets", {}, { changes: [] });
    const latest = useMethod("brand.sheet_latest", {}, { changes: [] });
    const [step, setStep] = useState("");
    const exporting = useAction(async () => {
        if (!presets.data) return;
        try {
            const batch = await exportSheet(state, presets.data, setStep);
            await latest.refetch();
            notify.ok("Hoja de marca exportada", `${batch.files.length} archivos en ${batch.dir}`);
        } catch (failure) {
            notify.error(failure, { title: "No se ha podido exportar la hoja de marca" });
        } finally {
            setStep("");
        }
    });
    const canExport = state.saved && !isChanged;
    return (
        <Panel
            title="Hoja de marca"
            description="Un PDF con tu identidad, tus logotipos y un archivo con tus colores y medidas para programas de diseño. Se guarda en la carpeta del proyecto."
        >
            <div className="vm-row">
                <Button
                    icon="download"
                    busy={exporting.busy}
                    disabled={!canExport || !presets.data}
                    onClick={() => exporting.run()}
                >
                    Exportar la hoja de marca
                </Button>
                <span role="status" className="muted">
                    {step}
                </span>
            </div>
            {!canExport && (
                <p className="vm-field__hint">Se exporta la marca guardada: guarda primero los cambios.</p>
            )}
            {latest.data && <Result {...latest.data} />}
        </Panel>
    );
}
