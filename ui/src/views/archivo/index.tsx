import { useEffect } from "react";
import { useAddress } from "../../hooks/useAddress";
import { useMethod } from "../../hooks/useMethod";
import { Page } from "../../kit/Page";
import { TabPanel, Tabs } from "../../kit/Tabs";
import { archiveParts } from "../../labels/places";
import { Board } from "./Board";
import { Calendar } from "./Calendar";
import { Folders } from "./carpetas/Folders";
import { Maintenance } from "./mantenimiento/Maintenance";
import { PieceDialog } from "./pieza/PieceDialog";
import { Search } from "./Search";
import "./archivo.css";

const tabs = [
    { value: "carpetas", label: archiveParts.carpetas.label, Tab: Folders },
    { value: "kanban", label: archiveParts.kanban.label, Tab: Board },
    { value: "calendario", label: archiveParts.calendario.label, Tab: Calendar },
    { value: "buscar", label: archiveParts.buscar.label, Tab: Search },
    { value: "mantenimiento", label: archiveParts.mantenimiento.label, Tab: Maintenance },
];

// A link to a piece alone shows its project too.
function useProjectOfPiece() {
    const address = useAddress("archivo");
    const id = address.get("pieza");
    const isWanted = id !== null && address.get("proyecto") === null;
    const piece = useMethod("store.piece", isWanted ? { id } : null, { changes: ["piece"] });
    const project = isWanted ? piece.data?.project_id : undefined;
    useEffect(() => {
        if (project) address.put({ proyecto: project }, { replace: true });
    });
}

export default function Archivo() {
    const address = useAddress("archivo");
    useProjectOfPiece();
    const open = tabs.find(({ value }) => value === address.get("vista")) ?? tabs[0];
    const piece = address.get("pieza");
    return (
        <Page
            title="Archivo"
            description="Tus proyectos, guiones, grabaciones, piezas y exportaciones, con su estado y de qué depende cada cosa."
            flush
        >
            <div className="archive">
                <Tabs
                    label="Vistas del archivo"
                    idPrefix="archivo"
                    tabs={tabs}
                    value={open.value}
                    onChange={(value) =>
                        address.put({ vista: value === tabs[0].value ? null : value }, { replace: true })
                    }
                />
                <TabPanel idPrefix="archivo" value={open.value}>
                    <open.Tab />
                </TabPanel>
            </div>
            {piece && (
                <PieceDialog
                    key={piece}
                    id={piece}
                    onClose={() => address.put({ pieza: null }, { replace: true })}
                />
            )}
        </Page>
    );
}
