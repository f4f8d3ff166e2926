import { useState } from "react";
import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { queries } from "../../../hooks/queries";
import { useAction } from "../../../hooks/useAction";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { count, formatSize } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { Notice } from "../../../kit/Notice";
import { Panel } from "../../../kit/Page";
import { Table } from "../../../kit/Table";
import { Checkbox } from "../../../kit/Toggle";

export function FreeSpace() {
    const [withCache, setWithCache] = useState(true);
    const preview = useMethod("library.cleanup_preview", {}, { changes: ["project"] });
    const clean = useAction(async () => {
        const result = await rpc("library.cleanup_run", { include_cache: withCache });
        notify.ok(
            `${formatSize(result.bytes_freed)} liberados`,
            `${count(result.files_removed, "archivo eliminado", "archivos eliminados")}. Originales tocados: ${result.originals_touched}.`,
        );
        // Light copies of recordings were among it.
        await queries.invalidateQueries();
    });
    return (
        <Panel title="Liberar espacio">
            <Loaded from={preview} label="Calculando…">
                {({ note, items, kept, away, cache_files: files, cache_bytes: cache }) => {
                    const bytes = items.reduce((sum, item) => sum + item.bytes, withCache ? cache : 0);
                    return (
                        <div className="vm-stack">
                            <p className="muted">{note}</p>
                            {away.length > 0 && (
                                <p>
                                    No se ha podido mirar en{" "}
                                    {new Intl.ListFormat("es").format(away.map((name) => `«${name}»`))}: su
                                    carpeta no está en disco ahora.
                                </p>
                            )}
                            {items.length === 0 ? (
                                away.length === 0 && <p>No hay copias ligeras que limpiar.</p>
                            ) : (
                                <Table columns={["Proyecto", "Copias ligeras", "Tamaño"]}>
                                    {items.map((item) => (
                                        <tr key={item.project_id}>
                                            <td>{item.project_name}</td>
                                            <td>{item.files}</td>
                                            <td>{formatSize(item.bytes)}</td>
                                        </tr>
                                    ))}
                                </Table>
                            )}
                            {kept.length > 0 && (
                                <Notice
                                    title={count(
                                        kept.length,
                                        "grabación conserva su copia ligera",
                                        "grabaciones conservan su copia ligera",
                                    )}
                                    body={`Ahora no se encuentran todos los originales de ${new Intl.ListFormat("es").format(kept.map((title) => `«${title}»`))}: solo queda la copia ligera para ver lo grabado.`}
                                />
                            )}
                            <Checkbox
                                label={`Vaciar también la caché temporal (${count(files, "archivo", "archivos")}, ${formatSize(cache)})`}
                                checked={withCache}
                                onCheckedChange={setWithCache}
                            />
                            <div className="vm-row">
                                <Button
                                    icon="trash"
                                    disabled={bytes === 0}
                                    busy={clean.busy}
                                    onClick={clean.run}
                                >
                                    {bytes === 0 ? "Nada que liberar" : `Liberar ${formatSize(bytes)}`}
                                </Button>
                            </div>
                        </div>
                    );
                }}
            </Loaded>
        </Panel>
    );
}
