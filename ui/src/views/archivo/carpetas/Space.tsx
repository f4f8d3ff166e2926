import type { AssetClassUsage, ProjectFolder } from "../../../api/contracts";
import { formatSize } from "../../../kit/format";
import { Notice } from "../../../kit/Notice";
import { Panel } from "../../../kit/Page";
import { Table } from "../../../kit/Table";

const remarks: Record<string, string> = {
    originales: " · nunca se borran sin tu decisión expresa",
    proxies: " · copias ligeras, que se pueden volver a crear",
};
const classes: Record<string, string> = {
    ORIGINAL: "Originales",
    PROXY: "Copias ligeras",
    DERIVED: "Derivados",
    EXPORT: "Exportaciones",
    IMPORTED: "Importados",
};

type Props = { folders: ProjectFolder[]; assets: AssetClassUsage[] };

export function Space({ folders, assets }: Props) {
    const missing = assets
        .filter((asset) => asset.missing > 0)
        .map((asset) => `${classes[asset.class] ?? asset.class}: faltan ${asset.missing} de ${asset.count}`);
    return (
        <Panel title="Espacio en disco" flush>
            <Table columns={["Carpeta", "Archivos", "Tamaño"]}>
                {folders.map(({ folder, files, bytes }) => (
                    <tr key={folder}>
                        <td>
                            {folder}
                            <span className="muted">{remarks[folder]}</span>
                        </td>
                        <td>{files.toLocaleString("es-ES")}</td>
                        <td>{formatSize(bytes)}</td>
                    </tr>
                ))}
            </Table>
            {missing.length > 0 && (
                <Notice
                    tone="warn"
                    title="Hay recursos registrados que no están en disco"
                    body={`${missing.join(" · ")}. Revisa «Mantenimiento» para ver el detalle.`}
                />
            )}
        </Panel>
    );
}
