import { Button } from "../../../kit/Button";

type Side = {
    // "Fila"
    name: string;
    canAdd: boolean;
    canRemove: boolean;
    add: () => void;
    remove: () => void;
};

// Makes a grid larger or smaller, at its end.
export function GridSize({ sides, limit }: { sides: Side[]; limit: string }) {
    return (
        <>
            <div className="vm-row">
                {sides.map(({ name, canAdd, add }) => (
                    <Button key={name} size="sm" icon="plus" disabled={!canAdd} onClick={add}>
                        {name}
                    </Button>
                ))}
                {sides.map(({ name, canRemove, remove }) => (
                    <Button
                        decides
                        key={name}
                        size="sm"
                        icon="minus"
                        aria-label={`Quitar la última ${name.toLowerCase()}`}
                        disabled={!canRemove}
                        onClick={remove}
                    >
                        {name}
                    </Button>
                ))}
            </div>
            {sides.some(({ canAdd }) => !canAdd) && <p className="muted">{limit}</p>}
        </>
    );
}
