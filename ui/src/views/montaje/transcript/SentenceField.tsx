import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { takeFocus } from "../../../kit/focus";

type Props = {
    text: string;
    onSave: (text: string) => void;
    // Whether by saving or not.
    onClose: () => void;
};

const tidy = (text: string) => text.split(/\s+/).filter(Boolean).join(" ");

// One sentence while it is corrected. Whoever goes elsewhere has meant what he typed; only Escape gives it up.
export function SentenceField({ text, onSave, onClose }: Props) {
    const [typed, setTyped] = useState(text);
    const latest = useRef({ typed, isDone: false, onSave });
    useEffect(() => {
        latest.current.typed = typed;
        latest.current.onSave = onSave;
    });

    function finish(isSaved: boolean) {
        const { typed: wanted, isDone, onSave: save } = latest.current;
        latest.current.isDone = true;
        const next = tidy(wanted);
        // What was said can be cut, but not made unsaid.
        if (isSaved && !isDone && next && next !== text) save(next);
    }

    const leave = useRef(finish);
    useEffect(() => {
        leave.current = finish;
    });
    // The view may be left, or the sentence scrolled away, in mid-word.
    useEffect(() => () => leave.current(true), []);

    function onKeyDown(event: KeyboardEvent) {
        event.stopPropagation();
        if (event.key !== "Enter" && event.key !== "Escape") return;
        event.preventDefault();
        finish(event.key === "Enter");
        onClose();
    }

    return (
        <textarea
            ref={takeFocus}
            aria-label="Texto de la frase"
            className="vm-input vm-textarea transcript__field"
            rows={1}
            value={typed}
            onChange={(event) => setTyped(event.target.value)}
            onBlur={() => {
                finish(true);
                onClose();
            }}
            onKeyDown={onKeyDown}
        />
    );
}
