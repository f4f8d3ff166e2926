import "./writing.css";

type Props = { text: string; note?: string; onSelect: () => void };

// A stretch of the text, which leads there.
export function Excerpt({ text, note, onSelect }: Props) {
    return (
        <button type="button" className="writing-excerpt" onClick={onSelect}>
            <span>{text}</span>
            {note && <small>{note}</small>}
        </button>
    );
}
