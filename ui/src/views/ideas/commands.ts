import { defineCommands } from "../../hooks/commands";

export const pageCommands = defineCommands("Ideas", {
    create: { label: "Nueva idea", keys: "N", icon: "plus" },
    refresh: { label: "Actualizar", icon: "refresh" },
});

export const ideaCommands = defineCommands("la idea abierta", {
    accept: { label: "Aceptar", keys: "A", icon: "check", decides: true },
    postpone: { label: "Posponer", keys: "P", icon: "calendar" },
    discard: { label: "Descartar", keys: "D", icon: "x", decides: true },
    convert: { label: "Convertir en guion", keys: "C", icon: "pen" },
    reopen: { label: "Deshacer decisión", keys: "U", icon: "undo", decides: true },
});

export const commands = defineCommands("Ideas", { ...pageCommands.commands, ...ideaCommands.commands });
