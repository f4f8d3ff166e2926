import { count } from "../../../kit/format";
import { Icon } from "../../../kit/Icon";

type Props = { characters: number; limit?: number; note?: string };

// How long a text is, beside what it may be.
export function Counter({ characters, limit = 0, note }: Props) {
    const isOver = limit > 0 && characters > limit;
    const format = (value: number) => value.toLocaleString("es-ES");
    return (
        <span className="pub-counter" data-over={isOver || undefined}>
            {isOver && <Icon name="triangle" size={12} />}
            {limit > 0
                ? `${format(characters)} / ${format(limit)} caracteres`
                : count(characters, "carácter", "caracteres")}
            {note && ` ${note}`}
            {isOver && ` · sobran ${format(characters - limit)}`}
        </span>
    );
}
