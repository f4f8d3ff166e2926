import type { FieldText } from "./Field";
import { formatTimecode, parseTimecode } from "./format";
import { ParsedField } from "./ParsedField";

type Props = FieldText & {
    // In nanoseconds, as everywhere in recordings.
    value: number;
    onChange: (value: number) => void;
    // What the arrows move by; a second with Shift.
    frame?: number;
    max?: number;
    disabled?: boolean;
};

const SECOND = 1_000_000_000;

export function TimecodeField({ frame = SECOND / 25, max = Number.POSITIVE_INFINITY, ...field }: Props) {
    const inside = (value: number) => Math.round(Math.min(max, Math.max(0, value)));
    return (
        <ParsedField
            {...field}
            complaint="Escribe un tiempo, como 1:05,2."
            format={formatTimecode}
            parse={(text) => {
                const time = parseTimecode(text);
                return time === null ? null : inside(time);
            }}
            step={(value, direction, large) => inside(value + direction * (large ? SECOND : frame))}
        />
    );
}
