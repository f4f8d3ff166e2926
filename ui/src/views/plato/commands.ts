import { defineCommands } from "../../hooks/commands";

export const commands = defineCommands("Plató", {
    start: { label: "Empezar a grabar", keys: "R", icon: "circle" },
    pause: { label: "Pausar o reanudar la grabación", keys: "P", icon: "pause", decides: true },
    stop: { label: "Detener y cerrar la sesión", keys: "Mayús S", icon: "stop", decides: true },
    goodTake: { label: "Marcar toma buena", keys: "B", icon: "flag" },
    nextScript: { label: "Siguiente guion de la cola", keys: "N", icon: "arrowRight" },
    run: { label: "Teleprompter: avanzar o detener", keys: "Espacio", icon: "play" },
    faster: { label: "Teleprompter: más rápido", keys: "↑", repeats: true },
    slower: { label: "Teleprompter: más lento", keys: "↓", repeats: true },
    back: { label: "Teleprompter: bloque anterior", keys: "←", icon: "arrowLeft", repeats: true },
    forward: { label: "Teleprompter: bloque siguiente", keys: "→", icon: "arrowRight", repeats: true },
    mirror: { label: "Teleprompter: modo espejo", keys: "M" },
    larger: { label: "Teleprompter: texto más grande", keys: "+", icon: "plus", repeats: true },
    smaller: { label: "Teleprompter: texto más pequeño", keys: "-", icon: "minus", repeats: true },
});
