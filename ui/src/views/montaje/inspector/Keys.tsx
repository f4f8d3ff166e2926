import type { Easing } from "../../../api/contracts";
import { Button, IconButton } from "../../../kit/Button";
import { Select } from "../../../kit/Field";
import { formatDuration } from "../../../kit/format";
import type { PlayerControl } from "../../../kit/playerControl";
import { optionsOf } from "../../../labels/codes";
import { type Keyed, momentsOf, withEasing, withKey, withoutKey } from "./keyLists";

const easings: Record<Easing, string> = { LINEAR: "Lineal", EASE_IN_OUT: "Suave", HOLD: "Mantener" };

type Props<Kind extends Keyed> = {
    kind: Kind;
    player: PlayerControl;
    moment: number;
    change: (label: string, change: Partial<Kind>) => void;
};

// The moments at which a place or size is set, and how it gets from one to the next.
export function Keys<Kind extends Keyed>({ kind, player, moment, change }: Props<Kind>) {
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
                                        change(
                                            "Paso entre claves",
                                            withEasing(kind, at, target.value as Easing),
                                        )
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
