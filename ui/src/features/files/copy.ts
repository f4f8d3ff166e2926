import { notify } from "../../hooks/notify";

// Puts a text on the clipboard that isn't there yet. Call it at once when the user asks: the program's window lets
// nobody copy a moment later, but takes a promise. Fails only if the text doesn't come.
export async function copyLater(text: Promise<string>) {
    const content = text.then((words) => new Blob([words], { type: "text/plain" }));
    try {
        await navigator.clipboard.write([new ClipboardItem({ "text/plain": content })]);
        return true;
    } catch {
        await text;
        notify.warn(
            "No se ha podido copiar",
            "Selecciona el texto y cópialo a mano, o expórtalo a un archivo.",
        );
        return false;
    }
}

// Puts a text on the clipboard and says so.
export async function copyText(text: string, told = "Texto copiado") {
    const isCopied = await copyLater(Promise.resolve(text));
    if (isCopied) notify.ok(`${told} al portapapeles`);
    return isCopied;
}
