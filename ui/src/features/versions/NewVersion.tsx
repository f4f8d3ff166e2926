import { insteadOf } from "../../hooks/merge";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useKept } from "../../hooks/useKept";
import { Button } from "../../kit/Button";
import { Input } from "../../kit/Field";

type Props = {
    // The record of which a version is kept.
    id: string;
    save: (name: string) => Promise<unknown>;
};

// Keeps the record as it stands, under a name.
export function NewVersion({ id, save }: Props) {
    const [name, setName] = useKept(`nombre de la versión ${id}`, "");
    const keep = useAction(async () => {
        await save(name);
        setName(insteadOf(name, ""));
        notify.ok("Versión guardada");
    });
    return (
        <form
            className="vm-fields"
            onSubmit={(event) => {
                event.preventDefault();
                void keep.run();
            }}
        >
            <Input
                label="Nombre de la versión"
                placeholder="Antes de la revisión de…"
                value={name}
                onChange={({ target }) => setName(target.value)}
            />
            <Button type="submit" variant="primary" busy={keep.busy}>
                Guardar versión
            </Button>
        </form>
    );
}
