import { useEffect } from "react";
import { useMethod } from "../../hooks/useMethod";
import type { PlayerControl } from "../../kit/playerControl";

// Longer steps are jumps of the user's.
const LONGEST_STEP = 500_000_000;

// Plays on behind each cut that was taken. Whoever goes into one by himself hears it.
export function useSkippedCuts(player: PlayerControl | null, session: string) {
    const { data: cuts } = useMethod("analysis.cuts", { session_id: session }, { changes: ["cut"] });
    useEffect(() => {
        if (!player || !cuts) return;
        const taken = cuts.filter(({ accepted }) => accepted);
        let last = player.now;
        return player.follow((now) => {
            const before = last;
            last = now;
            if (!player.state.isPlaying || now <= before || now - before > LONGEST_STEP) return;
            const cut = taken.find(({ range }) => before <= range.start_ns && now >= range.start_ns);
            if (cut && now < cut.range.end_ns) player.seek(cut.range.end_ns);
        });
    }, [player, cuts]);
}
