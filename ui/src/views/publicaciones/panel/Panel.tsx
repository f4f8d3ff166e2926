import { type ComponentType, useRef } from "react";
import { TabPanel, Tabs } from "../../../kit/Tabs";
import { useKeptScroll } from "../../../kit/useKeptScroll";
import { CarouselDeck } from "./CarouselDeck";
import { Limits, LiveMeasure, Outgoing, Preview, Warnings } from "./Platform";
import { Disclosures, LinkedSources, Origin } from "./References";
import { Review } from "./Review";
import { KeepVersion, Versions } from "./Versions";
import { BrandVoice, Clarity, Opening } from "./Voice";

export type TabName = "plataforma" | "voz" | "referencias" | "revision" | "versiones";

// What stands beside the text, from top to bottom. A section that has nothing to say shows nothing.
const tabs: { value: TabName; label: string; sections: ComponentType[] }[] = [
    {
        value: "plataforma",
        label: "Plataforma",
        sections: [LiveMeasure, Outgoing, Warnings, CarouselDeck, Preview, Limits],
    },
    { value: "voz", label: "Voz y claridad", sections: [BrandVoice, Clarity, Opening] },
    { value: "referencias", label: "Referencias", sections: [Origin, LinkedSources, Disclosures] },
    { value: "revision", label: "Revisión", sections: [Review] },
    { value: "versiones", label: "Versiones", sections: [KeepVersion, Versions] },
];

function Sections({ tab }: { tab: TabName }) {
    const body = useRef<HTMLDivElement>(null);
    useKeptScroll(body, tab);
    const { sections } = tabs.find(({ value }) => value === tab) ?? tabs[0];
    return (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: without the focus the keys would not scroll it
        <div ref={body} className="pub-panel__body" tabIndex={0}>
            <TabPanel idPrefix="publicacion" value={tab}>
                {sections.map((Section) => (
                    <Section key={Section.name} />
                ))}
            </TabPanel>
        </div>
    );
}

type Props = { tab: TabName; onChange: (tab: TabName) => void };

export function Panel({ tab, onChange }: Props) {
    return (
        <section className="pub-panel" aria-label="Panel de herramientas">
            <Tabs label="Herramientas" idPrefix="publicacion" tabs={tabs} value={tab} onChange={onChange} />
            <Sections key={tab} tab={tab} />
        </section>
    );
}
