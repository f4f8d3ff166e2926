import type { FieldText } from "./Field";
import { formatTimecode, parseTimecode } from "./format";
import { ParsedField } from "./ParsedField";

type Props = FieldText & {
    // In nanoseconds, as everywhere in recordings.
    value: number;
    onChange: (value: number) => void;
    // What the arrows move by; a second with Shift.
    frame?: number;
    min?: number;
    max?: number;
    disabled?: boolean;
};

const SECOND = 1_000_000_000;
// Times are written to the millisecond: the one that is shown is inside too.
const SHOWN = 500_000;

export function TimecodeField({ frame = SECOND / 25, min = 0, max, ...field }: Props) {
    const inside = (value: number) => Math.round(Math.min(max ?? value, Math.max(min, value)));
    function complaintAbout(text: string) {
        const time = parseTimecode(text);
        if (time === null) return "Escribe un tiempo, como 1:05,2.";
        if (time < min - SHOWN) return `Como mínimo, ${formatTimecode(min)}.`;
        return max !== undefined && time > max + SHOWN && `Como máximo, ${formatTimecode(max)}.`;
    }
    return (
        <ParsedField
            {...field}
            complaint={complaintAbout}
            format={formatTimecode}
            parse={(text) => (complaintAbout(text) ? null : inside(parseTimecode(text) ?? 0))}
            step={(value, direction, large) => inside(value + direction * (large ? SECOND : frame))}
        />
    );
}
