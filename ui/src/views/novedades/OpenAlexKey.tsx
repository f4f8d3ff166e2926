import { useState } from "react";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { Button } from "../../kit/Button";
import { Dialog } from "../../kit/Dialog";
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
        <Dialog
            open
            title="Clave de OpenAlex"
            onClose={onClose}
            footer={
                <>
                    <Button onClick={onClose}>Cancelar</Button>
                    <Button
                        variant="primary"
                        busy={save.busy}
                        disabled={!key.trim()}
                        onClick={() => save.run()}
                    >
                        Guardar clave
                    </Button>
                </>
            }
        >
            <div className="vm-stack">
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
            </div>
        </Dialog>
    );
}
