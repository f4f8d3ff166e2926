import { useSavedText } from "../../hooks/useSavedText";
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

// The tags that the program keeps for itself aren't shown, and stay.
export function TagsField({ record, tags, onSave }: Props) {
    const shown = visibleTags(tags);
    const field = useSavedText(`${record} etiquetas`, shown.join(", "), async (text) => {
        const typed = readTags(text);
        if (typed.join("\n") !== shown.join("\n"))
            await onSave([...typed, ...tags.filter((tag) => !shown.includes(tag))]);
    });
    return <Input label="Etiquetas" hint="Separadas por comas." {...field} />;
}
