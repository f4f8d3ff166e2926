import { type Tool, ToolPanel } from "../../../kit/ToolPanel";
import { CarouselDeck } from "./CarouselDeck";
import { Limits, LiveMeasure, Outgoing, Preview, Warnings } from "./Platform";
import { Disclosures, LinkedSources, Origin, PublicationProject } from "./References";
import { Review } from "./Review";
import { KeepVersion, Versions } from "./Versions";
import { BrandVoice, Clarity, Opening } from "./Voice";

export type TabName = "plataforma" | "voz" | "referencias" | "revision" | "versiones";

const ID = "publicacion";
export const REVIEW_TAB = `${ID}-tab-revision`;

const tools: Tool<TabName>[] = [
    {
        value: "plataforma",
        label: "Plataforma",
        sections: [LiveMeasure, Outgoing, Warnings, CarouselDeck, Preview, Limits],
    },
    { value: "voz", label: "Voz y claridad", sections: [BrandVoice, Clarity, Opening] },
    {
        value: "referencias",
        label: "Referencias",
        sections: [Origin, LinkedSources, Disclosures, PublicationProject],
    },
    { value: "revision", label: "Revisión", sections: [Review] },
    { value: "versiones", label: "Versiones", sections: [KeepVersion, Versions] },
];

type Props = { tab: TabName; onChange: (tab: TabName) => void };

export function Panel({ tab, onChange }: Props) {
    return <ToolPanel idPrefix={ID} tools={tools} value={tab} onChange={onChange} />;
}
