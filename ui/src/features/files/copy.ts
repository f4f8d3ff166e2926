import { isInWebview } from "../../api/connection";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";

// Puts a text on the clipboard that isn't there yet. Call it at once when the user asks: some browsers let nobody copy a
// moment later, but take a promise. Fails only if the text doesn't come.
export async function copyLater(text: Promise<string>) {
    // Its engine would make common blanks of those that keep "20 mg" together.
    if (isInWebview) {
        await rpc("dialog.copy_text", { text: await text });
        return true;
    }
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
