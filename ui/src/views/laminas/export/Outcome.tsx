import type { ExportFinishResult } from "../../../api/contracts";
import { ShowFile } from "../../../features/files/ShowFile";
import { formatSize } from "../../../kit/format";
import { Notice } from "../../../kit/Notice";

// What has been exported, and where it lies.
export function Outcome({ result: { manifest, manifest_file: last } }: { result: ExportFinishResult }) {
    const folder = last.path.replace(/[/\\][^/\\]*$/, "");
    return (
        <div className="vm-stack">
            {manifest.draft && (
                <Notice
                    tone="warn"
                    role="status"
                    title="Borrador de trabajo exportado: no apto para publicar"
                    body={
                        <>
                            Los archivos llevan «BORRADOR» en el nombre porque la pieza no tiene una firma de
                            revisión vigente que cubra este mazo.
                            <ul className="clearance-reasons">
                                {manifest.review?.draft_reasons.map((reason) => (
                                    <li key={reason}>{reason}</li>
                                ))}
                            </ul>
                        </>
                    }
                />
            )}
            <Notice
                tone="ok"
                title="Exportación verificada"
                body={`Cada archivo se ha escrito en la carpeta del proyecto y es igual que el generado. Revisión ${manifest.deck_revision}.`}
            />
            <div className="vm-row">
                <p className="exported-folder">Carpeta: {folder}</p>
                <ShowFile path={last.path} />
            </div>
            <ul className="exported" aria-label="Archivos exportados">
                {[...manifest.files, last].map(({ id, file_name: name, size_bytes: size, sha256 }) => (
                    <li key={id}>
                        <span>{name}</span>
                        <span className="muted">{formatSize(size)}</span>
                        <span className="muted mono">Huella {sha256.slice(0, 12)}…</span>
                    </li>
                ))}
            </ul>
            <p className="muted">{manifest.privacy_note}</p>
            <p className="muted">{manifest.review_note}</p>
        </div>
    );
}
