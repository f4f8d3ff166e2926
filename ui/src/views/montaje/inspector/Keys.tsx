import type { Easing } from "../../../api/contracts";
import { Button, IconButton } from "../../../kit/Button";
import { Select } from "../../../kit/Field";
import { formatDuration } from "../../../kit/format";
import { optionsOf } from "../../../labels/labels";
import type { ControlsOf } from "./ItemControls";
import { momentsOf, withEasing, withKey, withoutKey } from "./keyLists";

const easings: Record<Easing, string> = { LINEAR: "Lineal", EASE_IN_OUT: "Suave", HOLD: "Mantener" };

type Props = Pick<ControlsOf<"MASK" | "REGION_HIGHLIGHT" | "ZOOM">, "kind" | "player" | "change"> & {
    moment: number;
};

// The moments at which a place or size is set, and how it gets from one to the next.
export function Keys({ kind, player, moment, change }: Props) {
    const moments = momentsOf(kind);
    return (
        <fieldset className="inspector__keys">
            <legend>Claves</legend>
            {moments.length > 1 && (
                <ul>
                    {moments.map(({ at, easing }) => {
                        const time = formatDuration(at, { tenths: true });
                        return (
                            <li key={at}>
                                <Button
                                    size="sm"
                                    variant="ghost"
                                    className="mono"
                                    aria-current={Math.abs(at - moment) < 1e7 || undefined}
                                    onClick={() => player.seek(at)}
                                >
                                    {time}
                                </Button>
                                <Select
                                    label={`Paso desde ${time}`}
                                    hideLabel
                                    options={optionsOf(easings)}
                                    value={easing}
                                    onChange={({ target }) =>
                                        change("Paso entre claves", withEasing(kind, at, target.value as Easing))
                                    }
                                />
                                <IconButton
                                    size="sm"
                                    icon="trash"
                                    label={`Quitar la clave de ${time}`}
                                    onClick={() => change("Quitar clave", withoutKey(kind, at))}
                                />
                            </li>
                        );
                    })}
                </ul>
            )}
            <Button
                size="sm"
                icon="plus"
                disabled={moments.some(({ at }) => at === moment)}
                onClick={() => change("Añadir clave", withKey(kind, moment))}
            >
                Clave en {formatDuration(moment, { tenths: true })}
            </Button>
        </fieldset>
    );
}
