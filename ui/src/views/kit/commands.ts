import { defineCommands } from "../../hooks/commands";

export const commands = defineCommands("el kit", {
    undo: { label: "Deshacer", keys: "Ctrl Z", icon: "undo", decides: true },
    redo: { label: "Rehacer", keys: ["Ctrl Mayús Z", "Ctrl Y"], icon: "redo", decides: true },
    guides: { label: "Mostrar las guías", keys: "U", icon: "frame" },
    save: { label: "Guardar ahora", keys: "Ctrl S", icon: "save", whileTyping: true },
    remove: { label: "Eliminar", keys: ["Supr", "Retroceso"], icon: "trash", danger: true },
});
