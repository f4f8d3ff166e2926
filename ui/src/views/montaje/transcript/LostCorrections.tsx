import type { TimecodedTranscript } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { useAction } from "../../../hooks/useAction";
import { Button } from "../../../kit/Button";
import { count } from "../../../kit/format";
import { Notice } from "../../../kit/Notice";
import { useClock } from "../clock";

type Props = { transcript: TimecodedTranscript; onCorrect: (sentence: string) => void };

// What a new transcription had no place for, one after the other.
export function LostCorrections({ transcript, onCorrect }: Props) {
    const clock = useClock();
    const [first, ...others] = transcript.lost ?? [];
    const forget = useAction(() =>
        rpc("analysis.corrections_forget", { session_id: transcript.session_id, ids: [first.id] }),
    );
    if (!first) return null;
    const { heard, corrected, start_ns: start } = first;
    const sentence = transcript.segments.find(({ end_ns }) => end_ns > start) ?? transcript.segments.at(-1);
    return (
        <Notice
            tone="warn"
            title={`${count(others.length + 1, "corrección no ha encontrado", "correcciones no han encontrado")} su sitio en la nueva transcripción`}
            body={`En ${clock(start)} habías escrito «${corrected}»${heard && heard !== corrected ? ` donde se había oído «${heard}»` : ""}.`}
            action={
                <div className="vm-row">
                    {sentence && (
                        <Button size="sm" icon="pen" onClick={() => onCorrect(sentence.id)}>
                            Corregir la frase
                        </Button>
                    )}
                    <Button decides size="sm" variant="ghost" busy={forget.busy} onClick={forget.run}>
                        {others.length > 0 ? "Vista: siguiente" : "Vista"}
                    </Button>
                </div>
            }
        />
    );
}
