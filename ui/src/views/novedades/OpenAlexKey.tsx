import { useState } from "react";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { FormDialog } from "../../kit/Dialog";
import { Input } from "../../kit/Field";

type Props = { onSaved: () => void; onClose: () => void };

export function OpenAlexKey({ onSaved, onClose }: Props) {
    const [key, setKey] = useState("");
    const save = useAction(async () => {
        await rpc("evidence.provider_key_set", { provider: "openalex", key: key.trim() });
        notify.ok("Clave guardada en el llavero del sistema", "Se vuelve a consultar OpenAlex con tu cuota.");
        onClose();
        onSaved();
    });
    return (
        <FormDialog
            open
            title="Clave de OpenAlex"
            confirmLabel="Guardar clave"
            busy={save.busy}
            disabled={!key.trim()}
            onSubmit={save.run}
            onClose={onClose}
        >
            <p>
                Sin clave, OpenAlex reparte una cuota diaria entre todos los usuarios de tu red y a menudo
                responde «cuota agotada». Con una clave propia (gratuita, se pide en la web de OpenAlex)
                tienes cuota propia. La clave se guarda en el llavero de tu sistema y solo se envía a
                api.openalex.org.
            </p>
            <Input
                label="Clave de OpenAlex"
                type="password"
                autoComplete="off"
                spellCheck={false}
                value={key}
                onChange={({ target }) => setKey(target.value)}
            />
        </FormDialog>
    );
}
