import type { ScriptBlockKind } from "../../api/contracts";
import { type Command, defineCommands } from "../../hooks/commands";
import { scriptBlocks } from "../../labels/scripts";

const whileTyping = true;
// In the script itself, and not in the fields beside it.
const inSheet = "[contenteditable]";

// Alt and a digit, in the order of the table.
const kinds = Object.fromEntries(
    Object.entries(scriptBlocks).map(([kind, { label }], index) => [
        kind,
        { label: `Tipo de bloque: ${label}`, keys: `Alt ${index + 1}`, whileTyping: inSheet },
    ]),
) as Record<ScriptBlockKind, Command>;

export const deskCommands = defineCommands("el Escritorio", {
    create: { label: "Nuevo guion", keys: "Alt N", icon: "plus", whileTyping },
    importText: { label: "Importar texto o documento", icon: "upload" },
    reuse: { label: "Crear guion desde una transcripción", icon: "text" },
    shelf: { label: "Estante de guiones", keys: "Alt G", icon: "list", whileTyping },
    tools: { label: "Panel de herramientas", keys: "Alt H", icon: "sliders", whileTyping },
});

export const scriptCommands = defineCommands("el guion abierto", {
    undo: { label: "Deshacer", keys: "Ctrl Z", icon: "undo", whileTyping, repeats: true, decides: true },
    redo: {
        label: "Rehacer",
        keys: ["Ctrl Y", "Ctrl Mayús Z"],
        icon: "redo",
        whileTyping,
        repeats: true,
        decides: true,
    },
    bold: { label: "Negrita", keys: "Ctrl B", whileTyping: inSheet },
    italic: { label: "Cursiva", keys: "Ctrl I", whileTyping: inSheet },
    ...kinds,
    block: { label: "Añadir un bloque", keys: "Alt B", icon: "plus", whileTyping: inSheet },
    scene: { label: "Añadir una escena", keys: "Alt E", icon: "clapper", whileTyping: inSheet },
    link: { label: "Enlazar una fuente al bloque", keys: "Alt F", icon: "book", whileTyping: inSheet },
    comment: { label: "Comentar el bloque", keys: "Alt C", icon: "quote", whileTyping: inSheet },
    rewrite: { label: "Proponer reescritura", keys: "Alt R", icon: "refresh", whileTyping: inSheet },
    record: { label: "Grabar", icon: "camera" },
    duplicate: { label: "Duplicar guion", icon: "copy" },
    archive: { label: "Archivar guion", icon: "archive", decides: true },
    remove: { label: "Eliminar definitivamente", icon: "trash", danger: true },
});

export const commands = defineCommands("el Escritorio", {
    ...deskCommands.commands,
    ...scriptCommands.commands,
});
