import { type ComponentType, useRef } from "react";
import { TabPanel, Tabs } from "./Tabs";
import { useKeptScroll } from "./useKeptScroll";
import "./tool-panel.css";

// From top to bottom. A section that has nothing to say shows nothing.
export type Tool<Name extends string> = { value: Name; label: string; sections: ComponentType[] };

function Sections({ idPrefix, value, sections }: Tool<string> & { idPrefix: string }) {
    const body = useRef<HTMLDivElement>(null);
    useKeptScroll(body, `${idPrefix} ${value}`);
    return (
        // Without the focus the keys would not scroll it.
        <TabPanel ref={body} className="vm-tools__body" tabIndex={0} {...{ idPrefix, value }}>
            {sections.map((Section, place) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: each has its place for good
                <Section key={place} />
            ))}
        </TabPanel>
    );
}

type Props<Name extends string> = {
    idPrefix: string;
    tools: Tool<Name>[];
    value: Name;
    onChange: (value: Name) => void;
};

// What stands beside a text: tabs of sections, each found as it was left.
export function ToolPanel<Name extends string>({ idPrefix, tools, value, onChange }: Props<Name>) {
    const shown = tools.find((tool) => tool.value === value) ?? tools[0];
    return (
        <section className="vm-tools" aria-label="Panel de herramientas">
            <Tabs
                label="Herramientas"
                idPrefix={idPrefix}
                tabs={tools}
                value={shown.value}
                onChange={onChange}
            />
            <Sections key={shown.value} idPrefix={idPrefix} {...shown} />
        </section>
    );
}
