import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { queries } from "../../hooks/queries";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { count, formatSize } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { Notice } from "../../kit/Notice";
import { Panel } from "../../kit/Page";
import { Table } from "../../kit/Table";
import { Terms } from "../../kit/Terms";

// What the user's work takes on the disk, and what of it can go.
export function Storage() {
    const storage = useMethod("privacy.storage_report", {}, { changes: [] });
    const clear = useAction(async () => {
        const { freed_bytes: freed, kept } = await rpc("privacy.cache_clear");
        const told = `Se han liberado ${formatSize(freed)}.`;
        if (kept.length === 0) notify.ok("Caché vacía", told);
        else
            notify.info(
                "Caché vacía, salvo lo que no se puede volver a crear",
                `${told} Se conservan las copias ligeras de ${count(kept.length, "grabación", "grabaciones")} sin sus originales: ${kept.join(", ")}.`,
            );
        // Copies of recordings may have been among it.
        await queries.invalidateQueries();
    });
    return (
        <Loaded from={storage} label="Midiendo las carpetas…">
            {({ data_dir: folder, entries, free_bytes: free, encryption_note: note }) => (
                <>
                    <Panel
                        title="Qué ocupa tu trabajo"
                        description={
                            entries.some(({ id }) => id === "elsewhere")
                                ? "Vellamor lo guarda todo en una carpeta de este equipo, salvo los proyectos que están en otra: los tienes abajo."
                                : "Vellamor lo guarda todo en una carpeta de este equipo."
                        }
                    >
                        <Terms
                            items={[
                                ["Carpeta de datos", folder],
                                [
                                    "Espacio libre en el disco",
                                    free < 0 ? "No se puede medir" : formatSize(free),
                                ],
                            ]}
                        />
                    </Panel>
                    <Panel
                        title="Por contenido"
                        description="En la caché hay copias de trabajo, que se vuelven a crear cuando hacen falta."
                        flush
                        actions={
                            <Button size="sm" icon="trash" busy={clear.busy} onClick={clear.run}>
                                Vaciar la caché
                            </Button>
                        }
                    >
                        <Table columns={["Contenido", "Tamaño", "Archivos"]}>
                            {entries.map(({ id, label, path, size_bytes: size, files }) => (
                                <tr key={path}>
                                    <td>{id === "elsewhere" ? `${label}, en ${path}` : label}</td>
                                    <td>{size < 0 ? "No está en disco ahora" : formatSize(size)}</td>
                                    <td>{files.toLocaleString("es-ES")}</td>
                                </tr>
                            ))}
                        </Table>
                    </Panel>
                    <Notice title="Cifra el disco de tu equipo" body={note} role="none" />
                </>
            )}
        </Loaded>
    );
}
