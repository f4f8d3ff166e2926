import { type Tool, ToolPanel } from "../../../kit/ToolPanel";
import type { TabName } from "../desk";
import { Privacy, TextAnalysis } from "./Analysis";
import { BlockKind } from "./BlockKind";
import { Comments, NewComment } from "./Comments";
import { EditorialLine } from "./EditorialLine";
import { ExportFiles } from "./ExportFiles";
import { LinkedSources } from "./LinkedSources";
import { SceneNotes } from "./SceneNotes";
import { Speech } from "./Speech";
import { Variants } from "./Variants";
import { KeepVersion, Versions } from "./Versions";

const tools: Tool<TabName>[] = [
    {
        value: "bloque",
        label: "Bloque",
        sections: [BlockKind, LinkedSources, Speech, SceneNotes, Variants, EditorialLine],
    },
    { value: "analisis", label: "Análisis", sections: [TextAnalysis, Privacy] },
    { value: "salidas", label: "Salidas", sections: [ExportFiles] },
    { value: "versiones", label: "Versiones", sections: [KeepVersion, Versions] },
    { value: "comentarios", label: "Comentarios", sections: [NewComment, Comments] },
];

type Props = { tab: TabName; onChange: (tab: TabName) => void };

export function Panel({ tab, onChange }: Props) {
    return <ToolPanel idPrefix="escritorio" tools={tools} value={tab} onChange={onChange} />;
}
