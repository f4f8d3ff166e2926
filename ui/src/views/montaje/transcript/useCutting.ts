import type { CutSuggestion, TimeRange } from "../../../api/contracts";
import { say } from "../../../kit/say";
import { cutReasons } from "./cutNames";
import type { Choice } from "./useChoice";
import type { Cuts } from "./useCuts";

// Cuts out what is chosen and gives it back, and says so to whoever doesn't see it.
export function useCutting(
    cuts: Cuts,
    choice: Choice,
    // Told what was cut out, and what that was.
    onTaken: (ranges: TimeRange[], what: string) => void,
    focusText: () => void,
) {
    async function toggle(cut: CutSuggestion) {
        if (!(await cuts.toggle(cut))) return;
        say(cut.accepted ? "Devuelto" : "Quitado");
        // A cut that is gone has taken its button along.
        if (document.activeElement === document.body) focusText();
        if (!cut.accepted) onTaken([cut.range], cut.text ? `«${cut.text}»` : cutReasons[cut.reason].one);
    }

    async function removeChosen() {
        const { words, cut } = choice;
        if (words) {
            if (!(await cuts.add(words.range, words.text))) return;
            choice.select(null);
            say(`Cortado: ${words.text}`);
            onTaken([words.range], `«${words.text}»`);
        } else if (cut) await toggle(cut);
    }

    return { toggle, removeChosen };
}
