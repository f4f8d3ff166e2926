import { useState } from "react";
import { Page } from "../../kit/Page";
import { TabPanel, Tabs } from "../../kit/Tabs";
import { Controls } from "./Controls";
import { Feedback } from "./Feedback";
import { Foundations } from "./Foundations";
import { Hooks } from "./Hooks";
import { Layout } from "./Layout";
import "./kit.css";

const tabs = [
    { value: "base", label: "Base" },
    { value: "controles", label: "Controles" },
    { value: "avisos", label: "Avisos y estados" },
    { value: "estructura", label: "Estructura" },
    { value: "datos", label: "Datos" },
] as const;

type Tab = (typeof tabs)[number]["value"];

const contents: Record<Tab, React.ComponentType> = {
    base: Foundations,
    controles: Controls,
    avisos: Feedback,
    estructura: Layout,
    datos: Hooks,
};

// Everything that views are built from, in every state, to be looked at while working on it.
export default function Kit() {
    const [tab, setTab] = useState<Tab>(() => (window.location.hash.slice(1) || "base") as Tab);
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
