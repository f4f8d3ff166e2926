import { defineCommands } from "../../hooks/commands";

export const commands = defineCommands("Marca", {
    save: { label: "Guardar marca", keys: "Ctrl S", icon: "save", whileTyping: true },
});
