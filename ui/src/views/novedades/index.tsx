import { FocusAreasEditor } from "../../features/areas/FocusAreasEditor";
import { Page } from "../../kit/Page";

export default function Novedades() {
    return (
        <Page
            title="Novedades"
            description="Artículos y guías recientes de tus áreas, traídos por estrategias de búsqueda que puedes ver y cambiar."
        >
            <div className="vm-stack">
                <h2>Mis áreas</h2>
                <FocusAreasEditor />
            </div>
        </Page>
    );
}
