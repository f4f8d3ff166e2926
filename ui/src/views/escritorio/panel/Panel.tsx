import { type Tool, ToolPanel } from "../../../kit/ToolPanel";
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
import { ScriptProject } from "./ScriptProject";
import { Speech } from "./Speech";
import { Variants } from "./Variants";
import { KeepVersion, Versions } from "./Versions";

const tools: Tool<TabName>[] = [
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
            ScriptProject,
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
    return <ToolPanel idPrefix="escritorio" tools={tools} value={tab} onChange={onChange} />;
}
