import type { FieldText } from "./Field";
import { numberComplaint, readNumber, writeNumber } from "./numbers";
import { ParsedField } from "./ParsedField";

type Props = FieldText & {
    value: number;
    onChange: (value: number) => void;
    min?: number;
    max?: number;
    // A number without decimals.
    isWhole?: boolean;
    step?: number;
    unit?: string;
    disabled?: boolean;
    // What an empty field means, which is then shown as one.
    emptyIs?: number;
    // What counts, and is shown, once the field has been emptied.
    emptyCounts?: number;
};

// A number, written as in Spanish. The arrows change it by a step, with Shift by ten.
export function NumberField({
    min,
    max,
    isWhole,
    step = 1,
    unit,
    emptyIs,
    emptyCounts = emptyIs,
    ...field
}: Props) {
    // As many decimals as the step has, so that 0,1 + 0,2 is 0,3.
    const decimals = String(step).split(".")[1]?.length ?? 0;
    const tidy = (value: number) => Number(value.toFixed(Math.max(decimals, 4)));
    const inside = (value: number) => tidy(Math.min(max ?? value, Math.max(min ?? value, value)));
    // The unit that stands behind it may be typed too.
    const bare = (text: string) => (unit && text.endsWith(unit) ? text.slice(0, -unit.length).trim() : text);
    const complaintAbout = (text: string) => numberComplaint(bare(text), { min, max, isWhole });
    return (
        <ParsedField
            {...field}
            complaint={complaintAbout}
            format={(value) => (value === emptyIs ? "" : writeNumber(value))}
            parse={(text) => {
                if (!text && emptyCounts !== undefined) return emptyCounts;
                return complaintAbout(text) ? null : tidy(readNumber(bare(text)) ?? 0);
            }}
            step={(value, direction, large) => inside(value + direction * step * (large ? 10 : 1))}
            after={unit && <span className="vm-parsed__unit">{unit}</span>}
        />
    );
}
