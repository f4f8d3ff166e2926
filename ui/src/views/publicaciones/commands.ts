import { defineCommands } from "../../hooks/commands";

const whileTyping = true;
// What is done with a part of the text, where that is being written.
const inUnit = "[data-unit]";

export const textCommands = defineCommands("la publicación abierta", {
    undo: { label: "Deshacer", keys: "Ctrl Z", icon: "undo", whileTyping, repeats: true, decides: true },
    redo: {
        label: "Rehacer",
        keys: ["Ctrl Y", "Ctrl Mayús Z"],
        icon: "redo",
        whileTyping,
        repeats: true,
        decides: true,
    },
    rewrite: { label: "Reescribir la unidad con IA", keys: "Alt R", icon: "refresh", whileTyping: inUnit },
    up: { label: "Subir la unidad", keys: "Alt ↑", icon: "chevronUp", whileTyping: inUnit },
    down: { label: "Bajar la unidad", keys: "Alt ↓", icon: "chevronDown", whileTyping: inUnit },
    split: { label: "Partir la unidad por el cursor", keys: "Alt P", icon: "scissors", whileTyping: inUnit },
    join: { label: "Unir la unidad con la anterior", keys: "Alt U", icon: "layers", whileTyping: inUnit },
    add: { label: "Añadir una unidad debajo", keys: "Ctrl Intro", icon: "plus", whileTyping: inUnit },
    remove: {
        label: "Eliminar la unidad",
        keys: "Alt Supr",
        icon: "trash",
        whileTyping: inUnit,
        decides: true,
    },
    link: { label: "Vincular una fuente", keys: "Alt F", icon: "book", whileTyping },
    tools: { label: "Panel de herramientas", keys: "Alt H", icon: "sliders", whileTyping },
    copy: { label: "Copiar el texto", keys: "Alt C", icon: "copy", whileTyping },
    save: { label: "Copiar o exportar", keys: "Alt X", icon: "download", whileTyping },
    vary: { label: "Crear una variante", keys: "Alt V", icon: "split", whileTyping },
    archive: { label: "Archivar la publicación", icon: "archive", decides: true },
    back: { label: "Volver a Publicaciones", keys: "Alt L", icon: "arrowLeft", whileTyping },
});

export const listCommands = defineCommands("Publicaciones", {
    start: {
        label: "Partir de una fuente, una idea, un guion o una transcripción",
        keys: "Alt N",
        icon: "plus",
        whileTyping,
    },
});

export const commands = defineCommands("Publicaciones", {
    ...listCommands.commands,
    ...textCommands.commands,
});
