import { useKept } from "../../hooks/useKept";
import { Page } from "../../kit/Page";
import { TabPanel, Tabs } from "../../kit/Tabs";
import { Ai } from "./Ai";
import { Controls } from "./Controls";
import { Entries } from "./Entries";
import { Feedback } from "./Feedback";
import { Foundations } from "./Foundations";
import { Hooks } from "./Hooks";
import { Layout } from "./Layout";
import { Lists } from "./Lists";
import { Media } from "./Media";
import { Slides } from "./Slides";
import { Work } from "./Work";
import "./kit.css";

const tabs = [
    { value: "base", label: "Base" },
    { value: "controles", label: "Controles" },
    { value: "valores", label: "Valores" },
    { value: "listas", label: "Listas" },
    { value: "trabajo", label: "Trabajo" },
    { value: "medios", label: "Sonido e imagen" },
    { value: "laminas", label: "Láminas" },
    { value: "avisos", label: "Avisos y estados" },
    { value: "estructura", label: "Estructura" },
    { value: "ia", label: "IA" },
    { value: "datos", label: "Datos" },
] as const;

type Tab = (typeof tabs)[number]["value"];

const contents: Record<Tab, React.ComponentType> = {
    base: Foundations,
    controles: Controls,
    valores: Entries,
    listas: Lists,
    trabajo: Work,
    medios: Media,
    laminas: Slides,
    avisos: Feedback,
    estructura: Layout,
    ia: Ai,
    datos: Hooks,
};

// Everything that views are built from, in every state, to be looked at while working on it.
export default function Kit() {
    const [tab, setTab] = useKept<Tab>("pestaña", (window.location.hash.slice(1) || "base") as Tab);
    const Content = contents[tab];
    return (
        <Page title="Kit" description="Las piezas con las que se construyen todas las vistas.">
            <Tabs label="Piezas" tabs={[...tabs]} value={tab} idPrefix="kit" onChange={setTab} />
            <TabPanel idPrefix="kit" value={tab}>
                <div className="kit">
                    <Content />
                </div>
            </TabPanel>
        </Page>
    );
}
