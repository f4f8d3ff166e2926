import type { AspectPreset, ContentPiece, EditDecisionList, RecordingSession } from "../../../api/contracts";
import { useMethod } from "../../../hooks/useMethod";
import { formats } from "../../../labels/formats";
import { picturesOf } from "../list/findingMasks";
import { framing } from "../list/framing";

// Less isn't worth a line.
const SEEN_ALL = 0.95;

type Loss = { name: string; seen: number };

// How much a format shows of each picture that the piece shows in its own.
export function lossesIn(list: EditDecisionList, session: RecordingSession, aspect: AspectPreset): Loss[] {
    const frame = formats[aspect];
    const least = new Map<string, number>();
    for (const { name, inList, inExport, size } of picturesOf(list, session, frame)) {
        const [before, after] = [framing(inList, size, list).part, framing(inExport, size, frame).part];
        const seen = (after.w * after.h) / (before.w * before.h);
        least.set(name, Math.min(seen, least.get(name) ?? 1));
    }
    return [...least].map(([name, seen]) => ({ name, seen })).filter(({ seen }) => seen < SEEN_ALL);
}

type Props = { piece: ContentPiece; session: RecordingSession; aspects: AspectPreset[]; isOnly: boolean };

// Says what a piece loses in the formats for which it wasn't made.
export function CutOff({ piece, session, aspects, isOnly }: Props) {
    const { data: list } = useMethod(
        "media.edl_for_piece",
        { piece_id: piece.id },
        { changes: ["edl", "piece"] },
    );
    if (!list) return null;
    return aspects.flatMap((aspect) =>
        lossesIn(list, session, aspect).map(({ name, seen }) => (
            <p key={`${aspect} ${name}`} className="vm-field__hint">
                {isOnly ? "En" : `«${piece.title}»: en`} {formats[aspect].label} se ve el{" "}
                {Math.round(seen * 100)} % de la imagen de «{name}»; el resto queda cortado.
            </p>
        )),
    );
}
