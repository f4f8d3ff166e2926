import { defineCommands } from "../../hooks/commands";

export const commands = defineCommands("Perfil", {
    save: { label: "Guardar cambios", keys: "Ctrl S", icon: "save", whileTyping: true },
});
