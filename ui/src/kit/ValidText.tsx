import { type ComponentProps, useState } from "react";
import { type FieldText, Input, TextArea } from "./Field";

type Props = Omit<FieldText, "error"> & {
    value: string;
    // What is wrong with a text, if anything.
    check: (text: string) => string | false;
    onChange: (text: string) => void;
    // Without it, the text has one line and no line breaks.
    lines?: number;
    placeholder?: string;
} & Pick<ComponentProps<"textarea">, "onKeyDown">;

// What is typed counts at once. A text that can't be used stays here to be put right, and the last good one holds.
export function ValidText({ value, check, onChange, lines, onKeyDown, ...field }: Props) {
    const [wrong, setWrong] = useState<string | null>(null);
    const [known, setKnown] = useState(value);
    if (known !== value) {
        setKnown(value);
        setWrong(null);
    }
    const common = {
        ...field,
        value: wrong ?? value,
        error: wrong !== null && check(wrong),
        onChange: ({ target }: { target: { value: string } }) => {
            if (check(target.value)) return setWrong(target.value);
            setWrong(null);
            onChange(target.value);
        },
    };
    return lines ? <TextArea {...common} rows={lines} onKeyDown={onKeyDown} /> : <Input {...common} />;
}
