import { useEffect, useState } from "react";
import type { PlayerControl } from "../../../kit/playerControl";

// The play head wherever it stands. While it moves by itself, nobody reads fields.
export function useMoment(player: PlayerControl) {
    const [moment, setMoment] = useState(player.now);
    useEffect(
        () =>
            player.follow((now) => {
                if (!player.state.isPlaying) setMoment(now);
            }),
        [player],
    );
    return moment;
}
