import { useRef } from "react";
import { merge } from "../../hooks/merge";
import { useSavedText } from "../../hooks/useSavedText";
import { useStable } from "../../hooks/useStable";
import { Input } from "../../kit/Field";
import { visibleTags } from "../../labels/pieces";

type Props = {
    // What they are the tags of, such as "piece 4711".
    record: string;
    tags: string[];
    onSave: (tags: string[]) => Promise<unknown>;
};

const readTags = (text: string) =>
    text
        .split(",")
        .map((tag) => tag.trim())
        .filter(Boolean);

const named = (tags: string[]) => tags.map((id) => ({ id }));

// The tags that the program keeps for itself aren't shown, and stay. So do those that another window adds while the
// user writes here.
export function TagsField({ record, tags, onSave }: Props) {
    const begunWith = useRef(tags);
    const { save } = useStable({
        save: async (text: string) => {
            const before = begunWith.current;
            const shown = visibleTags(before);
            const typed = [...readTags(text), ...before.filter((tag) => !shown.includes(tag))];
            const wanted = merge(named(before), named(typed), named(tags)).map(({ id }) => id);
            if (wanted.join("\n") !== tags.join("\n")) await onSave(wanted);
            begunWith.current = typed;
        },
    });
    const field = useSavedText(`${record} etiquetas`, visibleTags(tags).join(", "), save);
    return (
        <Input
            label="Etiquetas"
            hint="Separadas por comas."
            onFocus={() => {
                begunWith.current = tags;
            }}
            {...field}
        />
    );
}
