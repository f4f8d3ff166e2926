import type { AspectPreset, ContentPiece, EditDecisionList, RecordingSession } from "../../../api/contracts";
import { Button } from "../../../kit/Button";
import { formats } from "../../../labels/formats";
import { useOpenList } from "../editing/openList";
import { picturesOf } from "../list/findingMasks";
import { type Fit, fitNames, withFit } from "../list/fit";
import { framing, type PixelSize } from "../list/framing";
import { isWhole } from "../list/layout";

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

// Those that stand whole between bars in that format.
function barred(list: EditDecisionList, session: RecordingSession, aspect: AspectPreset): string[] {
    const frame = formats[aspect];
    const names = picturesOf(list, session, frame)
        .filter(({ inExport, size }) => isWhole(inExport, frame, size) && !isSame(frame, size))
        .map(({ name }) => name);
    return [...new Set(names)];
}

const isSame = (one: PixelSize, other: PixelSize) =>
    Math.abs((one.width * other.height) / (one.height * other.width) - 1) < 1 - SEEN_ALL;

type Props = { piece: ContentPiece; session: RecordingSession; aspects: AspectPreset[]; isOnly: boolean };

// Says what a piece loses in the formats for which it wasn't made, and lets the user choose.
export function CutOff({ piece, ...props }: Props) {
    return piece.edl_id && <Opened id={piece.edl_id} piece={piece} {...props} />;
}

function Opened({ id, piece, session, aspects, isOnly }: Props & { id: string }) {
    const { data: open } = useOpenList(id);
    if (!open) return null;
    const { list, edit } = open;
    const choose = (fit: Fit, name: string) => (
        <Button
            size="sm"
            onClick={() =>
                edit(fitNames[fit], (edl) => withFit(edl, session, fit, (track) => track.name === name))
            }
        >
            {fitNames[fit]}
            <span className="sr-only">: {name}</span>
        </Button>
    );
    return aspects.flatMap((aspect) => {
        const start = `${isOnly ? "En" : `«${piece.title}»: en`} ${formats[aspect].label}`;
        return [
            ...lossesIn(list, session, aspect).map(({ name, seen }) => (
                <div key={`${aspect} ${name}`} className="export-fit vm-field__hint">
                    <p>
                        {start} se ve el {Math.round(seen * 100)} % de la imagen de «{name}»; el resto queda
                        cortado.
                    </p>
                    {choose("WHOLE", name)}
                </div>
            )),
            ...barred(list, session, aspect).map((name) => (
                <div key={`${aspect} ${name} entera`} className="export-fit vm-field__hint">
                    <p>
                        {start} se ve entera la imagen de «{name}», entre dos bandas.
                    </p>
                    {choose("FILL", name)}
                </div>
            )),
        ];
    });
}
