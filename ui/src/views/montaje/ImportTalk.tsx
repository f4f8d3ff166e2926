import { useState } from "react";
import { isInWebview } from "../../api/connection";
import { rpc } from "../../api/rpc";
import { warnOfTake } from "../../hooks/takeWarnings";
import { useAction } from "../../hooks/useAction";
import { useAddress } from "../../hooks/useAddress";
import { Button } from "../../kit/Button";
import { FormDialog } from "../../kit/Dialog";
import { Input } from "../../kit/Field";

const extensions =
    "mp4 mov m4v mkv webm avi mpg mpeg mp3 m4a wav flac ogg opus aac aiff mts m2ts ts wmv caf".split(" ");

// A talk that was recorded elsewhere becomes a recording like any other.
export function ImportTalk() {
    const address = useAddress("montaje");
    const [isOpen, setIsOpen] = useState(false);
    const [path, setPath] = useState("");
    const [title, setTitle] = useState("");
    const choose = useAction(async () => {
        const chosen = await rpc("dialog.pick_file", { extensions });
        if (chosen) setPath(chosen);
    });
    const bring = useAction(async () => {
        const talk = await rpc("analysis.import_talk", {
            path: path.trim(),
            title: title.trim() || null,
        });
        for (const { message, outcome } of talk.incidents) warnOfTake(talk, message, outcome);
        setIsOpen(false);
        address.put({ sesion: talk.id });
    });
    return (
        <>
            <Button icon="upload" onClick={() => setIsOpen(true)}>
                Importar una charla
            </Button>
            <FormDialog
                open={isOpen}
                title="Importar una charla"
                confirmLabel="Importar"
                busy={bring.busy}
                disabled={!path.trim()}
                onSubmit={bring.run}
                onClose={() => setIsOpen(false)}
            >
                <p className="muted">Vellamor copia el vídeo o el audio. Tu archivo no se toca.</p>
                <Input
                    label="Archivo"
                    hint={
                        isInWebview
                            ? undefined
                            : "Navegador de desarrollo: escribe una ruta absoluta existente."
                    }
                    readOnly={isInWebview}
                    spellCheck={false}
                    value={path}
                    onChange={({ target }) => setPath(target.value)}
                />
                {isInWebview && (
                    <Button icon="folder" busy={choose.busy} onClick={choose.run}>
                        Elegir archivo…
                    </Button>
                )}
                <Input
                    label="Título"
                    maxLength={200}
                    hint="Si lo dejas vacío, el nombre del archivo."
                    value={title}
                    onChange={({ target }) => setTitle(target.value)}
                />
            </FormDialog>
        </>
    );
}
