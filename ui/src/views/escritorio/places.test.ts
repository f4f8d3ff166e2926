import { expect, test } from "vitest";
import type { Scene, ScriptBlock } from "../../api/contracts";
import { placeIn, spokenText } from "./places";

const block = (id: string, text: string, kind = "FREE") => ({ id, text, kind }) as ScriptBlock;
const scene = (...blocks: ScriptBlock[]) => ({ blocks }) as Scene;

test("a place in the analysed text is found again in its block", () => {
    const scenes = [
        scene(block("a", "  💊 Toma sal. Nunca 🧂 más."), block("b", "Nota", "NOTE"), block("c", " ")),
        scene(block("d", "El final.")),
    ];
    const spoken = spokenText({ scenes });
    expect(spoken.text).toBe("💊 Toma sal. Nunca 🧂 más.\n\nEl final.");
    const found = (excerpt: string, rest = 0) => {
        const start = [...spoken.text.slice(0, spoken.text.indexOf(excerpt))].length;
        const place = placeIn(spoken, start, start + [...excerpt].length + rest);
        const text = scenes.flatMap(({ blocks }) => blocks).find(({ id }) => id === place?.id)?.text;
        return text?.slice(place?.start, place?.end);
    };
    expect(found("Nunca 🧂 más.")).toBe("Nunca 🧂 más.");
    expect(found("El final.")).toBe("El final.");
    expect(found("más.", 8)).toBe("más.");
});
