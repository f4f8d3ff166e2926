import { notify } from "./notify";

const isText = (target: EventTarget | null) =>
    target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement ? target : null;

// Some fields take so many characters, and the browser leaves out the rest without a word.
export function tellOfFullFields() {
    function onBeforeInput({ target, data, dataTransfer }: InputEvent) {
        const field = isText(target);
        const added = (data ?? dataTransfer?.getData("text/plain") ?? "").length;
        if (!field || field.maxLength < 0 || added === 0) return;
        const replaced = (field.selectionEnd ?? 0) - (field.selectionStart ?? 0);
        if (field.value.length - replaced + added <= field.maxLength) return;
        const most = field.maxLength.toLocaleString("es-ES");
        notify.info(
            `Aquí caben ${most} caracteres`,
            added > 1 ? "Falta el final de lo que has pegado." : undefined,
        );
    }
    window.addEventListener("beforeinput", onBeforeInput, { capture: true, passive: true });
}
