import { useState } from "react";
import { rpc } from "../../api/rpc";
import { compositions, newSlide } from "../../features/slides/parts";
import { History } from "../../features/versions/History";
import { NewVersion } from "../../features/versions/NewVersion";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { Button } from "../../kit/Button";
import { Dialog, FormDialog, firstFocus } from "../../kit/Dialog";
import { Input } from "../../kit/Field";
import { keepVersion, requireUnderstood, useEditor } from "./editing/editor";

type Props = { onClose: () => void };

export function NewSlide({ onClose }: Props) {
    const { deck, addSlide } = useEditor();
    return (
        <Dialog open wide title="Nueva lámina" onClose={onClose}>
            <ul className="compositions">
                {compositions.map((composition) => (
                    <li key={composition.id}>
                        <button
                            type="button"
                            onClick={() => {
                                onClose();
                                addSlide("Nueva lámina", newSlide(composition, deck.format));
                            }}
                        >
                            <strong>{composition.label}</strong>
                            <span className="muted">{composition.hint}</span>
                        </button>
                    </li>
                ))}
            </ul>
        </Dialog>
    );
}

export function Versions({ onClose }: Props) {
    const { deck, open, select } = useEditor();
    const { id } = deck;

    async function keep(name: string) {
        requireUnderstood(deck);
        await open.replace("Guardar versión", () =>
            keepVersion(id, name.trim() || "Versión guardada a mano"),
        );
    }

    async function restore(version: number) {
        await open.replace("Restaurar versión", () => rpc("slides.deck_restore", { id, version }));
        select(undefined);
        notify.ok(`Versión ${version} restaurada`, "El estado anterior queda guardado como otra versión.");
    }

    return (
        <Dialog
            open
            title="Versiones del mazo"
            onClose={onClose}
            footer={<Button onClick={onClose}>Cerrar</Button>}
        >
            <div className="vm-stack">
                <NewVersion id={id} save={keep} />
                <History kind="deck" id={id} empty="Aún no hay versiones guardadas." restore={restore} />
            </div>
        </Dialog>
    );
}

export function Template({ onClose }: Props) {
    const { deck, open } = useEditor();
    const [name, setName] = useState(deck.title);
    const [description, setDescription] = useState("");
    const keep = useAction(async () => {
        requireUnderstood(deck);
        await open.flush();
        await rpc("slides.template_save", { deck_id: deck.id, name, description });
        notify.ok("Plantilla guardada", "La encontrarás al crear un mazo nuevo.");
        onClose();
    });
    return (
        <FormDialog
            open
            title="Guardar como plantilla"
            confirmLabel="Guardar plantilla"
            busy={keep.busy}
            disabled={!name.trim()}
            onSubmit={() => keep.run()}
            onClose={onClose}
        >
            <p>
                La plantilla conserva el tema, las composiciones y el contenido actual como punto de partida
                reutilizable.
            </p>
            <Input
                label="Nombre de la plantilla"
                {...firstFocus}
                value={name}
                onChange={({ target }) => setName(target.value)}
            />
            <Input
                label="Descripción (opcional)"
                value={description}
                onChange={({ target }) => setDescription(target.value)}
            />
        </FormDialog>
    );
}
