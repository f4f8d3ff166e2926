import { useEffect, useEffectEvent, useState } from "react";
import { useNavigate } from "react-router";
import { isTyping } from "../hooks/commands";
import { setPaletteOpen } from "../hooks/program";
import { sectionForKey } from "../labels/navigation";

const SEQUENCE_LASTS = 1_200;

// Ctrl+K opens the palette from anywhere but a dialog, whose text would be lost with the view; "G" and a letter lead to a section. Tells whether that letter is awaited.
export function useShortcuts() {
    const navigate = useNavigate();
    const goTo = useEffectEvent((address: string) => void navigate(address));
    const [awaitsKey, setAwaitsKey] = useState(false);

    useEffect(() => {
        let sequenceEnd = 0;
        let lapse: ReturnType<typeof setTimeout>;

        function expectKey(milliseconds: number) {
            clearTimeout(lapse);
            sequenceEnd = Date.now() + milliseconds;
            setAwaitsKey(milliseconds > 0);
            if (milliseconds > 0) lapse = setTimeout(() => setAwaitsKey(false), milliseconds);
        }

        function onKeyDown(event: KeyboardEvent) {
            const key = event.key.toLowerCase();
            const isOverDialog = document.querySelector("dialog[open]") !== null;
            if ((event.ctrlKey || event.metaKey) && key === "k") {
                event.preventDefault();
                return isOverDialog ? undefined : setPaletteOpen(true);
            }
            // Shift comes before a capital, which counts like any other letter.
            if (event.ctrlKey || event.metaKey || event.altKey || key === "shift") return;
            if (event.defaultPrevented || isTyping() || isOverDialog) return;
            if (Date.now() < sequenceEnd) {
                expectKey(0);
                const section = sectionForKey(key);
                if (!section) return;
                event.preventDefault();
                goTo(section.to);
                return;
            }
            if (key === "g") expectKey(SEQUENCE_LASTS);
        }

        // Once, before any view listens to its own keys: the letter after "G" is not for them.
        window.addEventListener("keydown", onKeyDown);
        return () => {
            window.removeEventListener("keydown", onKeyDown);
            clearTimeout(lapse);
        };
    }, []);

    return awaitsKey;
}
