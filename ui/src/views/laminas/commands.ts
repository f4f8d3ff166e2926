import { defineCommands } from "../../hooks/commands";

export const libraryCommands = defineCommands("Láminas", {
    create: { label: "Nuevo mazo", keys: "N", icon: "plus" },
});

export const deckCommands = defineCommands("el editor de láminas", {
    undo: { label: "Deshacer", keys: "Ctrl Z", icon: "undo", repeats: true, decides: true },
    redo: { label: "Rehacer", keys: ["Ctrl Mayús Z", "Ctrl Y"], icon: "redo", repeats: true, decides: true },
    save: { label: "Guardar ahora", keys: "Ctrl S", icon: "save", whileTyping: true },
    previous: { label: "Lámina anterior", keys: "Re Pág", icon: "chevronUp", repeats: true },
    next: { label: "Lámina siguiente", keys: "Av Pág", icon: "chevronDown", repeats: true },
    addSlide: { label: "Nueva lámina", keys: "N", icon: "plus" },
    duplicateSlide: { label: "Duplicar lámina", icon: "copy" },
    moveBefore: { label: "Mover lámina antes", keys: "Mayús Re Pág", icon: "arrowLeft", repeats: true },
    moveAfter: { label: "Mover lámina después", keys: "Mayús Av Pág", icon: "arrowRight", repeats: true },
    removeSlide: { label: "Eliminar lámina", icon: "trash", decides: true },
    duplicate: { label: "Duplicar componente", keys: "Ctrl D", icon: "copy" },
    safeZone: { label: "Zona segura", keys: "Z", icon: "frame" },
    slides: { label: "Mostrar u ocultar las láminas", icon: "slides" },
    panel: { label: "Mostrar u ocultar las propiedades", icon: "sliders" },
    versions: { label: "Versiones", icon: "history" },
    template: { label: "Guardar como plantilla", icon: "layers" },
    export: { label: "Exportar", icon: "download" },
});
