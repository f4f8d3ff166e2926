import type { ComponentType } from "react";
import { TabPanel, Tabs } from "../../../kit/Tabs";
import type { TabName } from "../desk";
import { Adaptation } from "./Adaptation";
import { FoundData, Privacy, TextAnalysis } from "./Analysis";
import { BlockKind } from "./BlockKind";
import { Comments, NewComment } from "./Comments";
import { AssistedDraft } from "./Draft";
import { EditorialLine } from "./EditorialLine";
import { ExportFiles } from "./ExportFiles";
import { Hooks, OwnHook } from "./Hooks";
import { LinkedSources } from "./LinkedSources";
import { Questions, Replies } from "./Questions";
import { RelatedConflicts } from "./RelatedConflicts";
import { AssistedRewriting } from "./Rewriting";
import { SceneNotes } from "./SceneNotes";
import { Speech } from "./Speech";
import { Variants } from "./Variants";
import { KeepVersion, Versions } from "./Versions";

// What stands beside the sheet, from top to bottom. A section that has nothing to say shows nothing.
const tabs: { value: TabName; label: string; sections: ComponentType[] }[] = [
    {
        value: "bloque",
        label: "Bloque",
        sections: [
            BlockKind,
            LinkedSources,
            Speech,
            AssistedRewriting,
            SceneNotes,
            Variants,
            EditorialLine,
            AssistedDraft,
            RelatedConflicts,
        ],
    },
    { value: "analisis", label: "Análisis", sections: [TextAnalysis, Privacy] },
    { value: "ganchos", label: "Ganchos", sections: [Hooks, OwnHook] },
    { value: "preguntas", label: "Preguntas", sections: [Questions, Replies] },
    { value: "salidas", label: "Salidas", sections: [FoundData, Adaptation, ExportFiles] },
    { value: "versiones", label: "Versiones", sections: [KeepVersion, Versions] },
    { value: "comentarios", label: "Comentarios", sections: [NewComment, Comments] },
];

type Props = { tab: TabName; onChange: (tab: TabName) => void };

export function Panel({ tab, onChange }: Props) {
    const shown = tabs.find(({ value }) => value === tab) ?? tabs[0];
    return (
        <section className="desk-panel" aria-label="Panel de herramientas">
            <Tabs
                label="Herramientas"
                idPrefix="escritorio"
                tabs={tabs}
                value={shown.value}
                onChange={onChange}
            />
            {/* biome-ignore lint/a11y/noNoninteractiveTabindex: without the focus the keys would not scroll it */}
            <div className="desk-panel__body" key={shown.value} tabIndex={0}>
                <TabPanel idPrefix="escritorio" value={shown.value}>
                    {shown.sections.map((Section) => (
                        <Section key={Section.name} />
                    ))}
                </TabPanel>
            </div>
        </section>
    );
}
