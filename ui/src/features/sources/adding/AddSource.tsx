import { useEffect, useRef, useState } from "react";
import type { SourceSummary } from "../../../api/contracts";
import { Button } from "../../../kit/Button";
import { Dialog } from "../../../kit/Dialog";
import { TabPanel, Tabs } from "../../../kit/Tabs";
import { useLibrary } from "../library";
import { ByHand } from "./ByHand";
import { ByNumber } from "./ByNumber";
import { FromLibrary } from "./FromLibrary";
import { Search } from "./Search";
import "../sources.css";

const bodies = {
    identificador: ByNumber,
    buscar: Search,
    biblioteca: FromLibrary,
    manual: ByHand,
};

export type AddingTab = keyof typeof bodies;

export type AddingProps = {
    // Those that are linked already, which are not offered again.
    linked: string[];
    // With something to tell about it, the dialog stays open.
    onPick: (source: SourceSummary, hasWarning?: boolean) => void;
};

type Props = {
    tab: AddingTab;
    linked?: string[];
    // The dialog stays open for the next one.
    several?: boolean;
    onPick: (source: SourceSummary) => void;
    onClose: () => void;
};

// Finds a source for whoever asks, in the library or at the official services, for as long as it is rendered. Only
// what is stored is ever picked.
export function AddSource({ tab: first, linked = [], several, onPick, onClose }: Props) {
    const [tab, setTab] = useState(first);
    const body = useRef<HTMLDivElement>(null);
    const library = useLibrary();
    const Body = bodies[tab];

    // The user came to type; later the focus stays with the tabs.
    useEffect(() => body.current?.querySelector("input")?.focus(), []);

    function pick(source: SourceSummary, hasWarning?: boolean) {
        onPick(source);
        // Its button may go with it.
        if (several || hasWarning) body.current?.querySelector("input")?.focus();
        else onClose();
    }

    return (
        <Dialog
            open
            wide
            title="Añadir una fuente"
            onClose={onClose}
            footer={<Button onClick={onClose}>{several ? "Hecho" : "Cerrar"}</Button>}
        >
            <Tabs
                label="Cómo añadir la fuente"
                idPrefix="nueva-fuente"
                tabs={[
                    { value: "identificador", label: "DOI o PMID" },
                    { value: "buscar", label: "Buscar" },
                    {
                        value: "biblioteca",
                        label: library.data ? `Tu biblioteca (${library.data.length})` : "Tu biblioteca",
                    },
                    { value: "manual", label: "Referencia manual" },
                ]}
                value={tab}
                onChange={setTab}
            />
            <TabPanel idPrefix="nueva-fuente" value={tab}>
                <div className="adding" ref={body}>
                    <Body linked={linked} onPick={pick} />
                </div>
            </TabPanel>
        </Dialog>
    );
}
