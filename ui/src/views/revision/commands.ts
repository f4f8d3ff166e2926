import { defineCommands } from "../../hooks/commands";

export const commands = defineCommands("Revisión", {
    sign: { label: "Ir a la revisión humana", keys: "F", icon: "pen" },
});
