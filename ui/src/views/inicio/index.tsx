import { useMethod } from "../../hooks/useMethod";
import { useToday } from "../../hooks/useToday";

import { Loaded } from "../../kit/Loaded";
import { Page } from "../../kit/Page";
import { Agenda } from "./Agenda";
import { Alerts } from "./Alerts";
import { BrandHint } from "./BrandHint";
import { Counts } from "./Counts";
import { Create } from "./Create";
import { Guardian } from "./Guardian";
import { Notes } from "./Notes";
import { Novelties } from "./Novelties";
import { Pieces } from "./Pieces";
import { Recordings } from "./Recordings";
import { Scripts } from "./Scripts";
import { SignAgain } from "./SignAgain";
import "./inicio.css";

// What stands on the page, from top to bottom. Those on the right stand beside those on the left where there is room.
const blocks = {
    above: [Guardian, Alerts, SignAgain, Create, BrandHint],
    left: [Novelties, Scripts, Notes, Counts],
    right: [Recordings, Pieces, Agenda],
};

export default function Inicio() {
    const today = useToday();
    const home = useMethod(
        "library.home",
        { today },
        {
            changes: [
                "script",
                "brand_profile",
                "session",
                "piece",
                "project",
                "idea",
                "source",
                "transcript",
                "clip_candidate",
            ],
        },
    );
    return (
        <Page
            title="¿Qué quieres crear hoy?"
            description={
                home.data &&
                "Parte de lo nuevo en tus áreas o de una idea propia. Cada pieza conserva sus fuentes y pasa por tu revisión."
            }
        >
            <Loaded from={home} label="Cargando tu estudio…">
                {(data) => (
                    <div className="home">
                        {blocks.above.map((Block) => (
                            <Block key={Block.name} home={data} />
                        ))}
                        <div className="home-columns">
                            {[blocks.left, blocks.right].map((column) => (
                                <div key={column[0].name} className="home-column">
                                    {column.map((Block) => (
                                        <Block key={Block.name} home={data} />
                                    ))}
                                </div>
                            ))}
                        </div>
                    </div>
                )}
            </Loaded>
        </Page>
    );
}
