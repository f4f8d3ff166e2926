import { isInWebview } from "../../api/connection";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { Button } from "../../kit/Button";

// Leads to a file that the program has written. A browser can't open folders.
export function ShowFile({ path }: { path: string }) {
    const show = useAction(async () => {
        if (isInWebview) return rpc("dialog.show_file", { path });
        const folder = path.replace(/[/\\][^/\\]*$/, "");
        await navigator.clipboard.writeText(folder);
        notify.ok("Ruta copiada", folder);
    });
    return (
        <Button size="sm" icon="folder" busy={show.busy} onClick={() => show.run()}>
            {isInWebview ? "Abrir la carpeta" : "Copiar la ruta de la carpeta"}
        </Button>
    );
}
