import { defineCommands } from "../../hooks/commands";

export const commands = defineCommands("Montaje", {
    play: { label: "Reproducir o pausar", keys: "Espacio", icon: "play" },
    back: { label: "Fotograma anterior", keys: "←", icon: "chevronLeft", repeats: true },
    forward: { label: "Fotograma siguiente", keys: "→", icon: "chevronRight", repeats: true },
    farBack: { label: "Diez fotogramas atrás", keys: "Mayús ←", icon: "chevronLeft", repeats: true },
    farForward: { label: "Diez fotogramas adelante", keys: "Mayús →", icon: "chevronRight", repeats: true },
    process: { label: "Procesar la sesión", keys: "P", icon: "refresh" },
});
