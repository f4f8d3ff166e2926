import type { ComponentProps } from "react";
import { type FieldText, Input, TextArea } from "./Field";
import { useUnread } from "./unread";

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
    const wrong = useUnread(field.label, value);
    const common = {
        ...field,
        value: wrong.now?.text ?? value,
        error: wrong.now?.complaint,
        "data-unread": wrong.now && "",
        onChange: ({ target }: { target: { value: string } }) => {
            const complaint = check(target.value);
            if (complaint) return wrong.keep(target.value, complaint);
            wrong.forget();
            onChange(target.value);
        },
    };
    return lines ? <TextArea {...common} rows={lines} onKeyDown={onKeyDown} /> : <Input {...common} />;
}
