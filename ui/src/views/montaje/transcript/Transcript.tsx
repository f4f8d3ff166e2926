import type { SessionOverview } from "../../../api/contracts";
import { useMethod } from "../../../hooks/useMethod";
import { Loaded } from "../../../kit/Loaded";
import type { PlayerControl } from "../../../kit/playerControl";
import type { ProcessingState } from "../useProcessing";
import { NoTranscript } from "./NoTranscript";
import { Text } from "./Text";
import "./transcript.css";

type Props = { overview: SessionOverview; player: PlayerControl | null; processing: ProcessingState };

export function Transcript({ overview, player, processing }: Props) {
    const transcript = useMethod(
        "analysis.transcript",
        { session_id: overview.session.id },
        { changes: ["transcript"] },
    );
    return (
        <Loaded from={transcript} label="Abriendo la transcripción…">
            {(found) =>
                found?.segments.some(({ text }) => text.trim()) ? (
                    <Text overview={overview} transcript={found} player={player} processing={processing} />
                ) : (
                    <NoTranscript overview={overview} processing={processing} isSilent={found !== null} />
                )
            }
        </Loaded>
    );
}
