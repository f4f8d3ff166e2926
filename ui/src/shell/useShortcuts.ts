import { useEffect, useEffectEvent, useState } from "react";
import { useNavigate } from "react-router";
import { isTyping } from "../hooks/commands";
import { setPaletteOpen } from "../hooks/program";
import { areLettersOn, followTyping } from "../kit/letters";
import { isCovered } from "../kit/overlays";
import { sectionForKey } from "../labels/navigation";

const SEQUENCE_LASTS = 1_200;

const isOverDialog = () => document.querySelector("dialog[open]") !== null;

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

        function isForText(event: KeyboardEvent) {
            return (
                event.ctrlKey || event.metaKey || event.altKey || isTyping() || isCovered() || !areLettersOn()
            );
        }

        // Before any view hears it: the letter after "G" is none of its keys.
        function onLetter(event: KeyboardEvent) {
            // Shift comes before a capital, which counts like any other letter.
            if (Date.now() >= sequenceEnd || event.key === "Shift" || isForText(event)) return;
            expectKey(0);
            const section = sectionForKey(event.key.toLowerCase());
            if (!section) return;
            event.preventDefault();
            goTo(section.to);
        }

        function onKeyDown(event: KeyboardEvent) {
            const key = event.key.toLowerCase();
            if ((event.ctrlKey || event.metaKey) && key === "k") {
                event.preventDefault();
                if (!isOverDialog()) setPaletteOpen(true);
            } else if (key === "g" && !event.defaultPrevented && !isForText(event)) {
                expectKey(SEQUENCE_LASTS);
            }
        }

        window.addEventListener("keydown", followTyping, true);
        window.addEventListener("pointerdown", followTyping, true);
        window.addEventListener("keydown", onLetter, true);
        window.addEventListener("keydown", onKeyDown);
        return () => {
            window.removeEventListener("keydown", followTyping, true);
            window.removeEventListener("pointerdown", followTyping, true);
            window.removeEventListener("keydown", onLetter, true);
            window.removeEventListener("keydown", onKeyDown);
            clearTimeout(lapse);
        };
    }, []);

    return awaitsKey;
}
