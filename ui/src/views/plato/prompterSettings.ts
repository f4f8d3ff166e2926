import { rpc } from "../../api/rpc";
import { useAutosave } from "../../hooks/useAutosave";
import { useKept } from "../../hooks/useKept";
import { useMethod } from "../../hooks/useMethod";

export type PrompterSettings = {
    mode: "fixed" | "voice";
    // Words per minute.
    wpm: number;
    fontPx: number;
    // Of the background, from 0 to 1.
    opacity: number;
    mirror: boolean;
    // Of the picture, in percent.
    widthPct: number;
};

const KEY = "ui.plato.prompter";
const usual: PrompterSettings = {
    mode: "fixed",
    wpm: 140,
    fontPx: 34,
    opacity: 0.72,
    mirror: false,
    widthPct: 62,
};

export const limits = {
    wpm: { min: 60, max: 260, step: 5 },
    fontPx: { min: 18, max: 72, step: 2 },
    widthPct: { min: 30, max: 96, step: 2 },
};

const clamp = (value: number, { min, max }: { min: number; max: number }) =>
    Math.max(min, Math.min(max, value));

function tidy(settings: PrompterSettings): PrompterSettings {
    const { step } = limits.wpm;
    return {
        ...settings,
        wpm: clamp(Math.round(settings.wpm / step) * step, limits.wpm),
        fontPx: clamp(settings.fontPx, limits.fontPx),
        widthPct: clamp(settings.widthPct, limits.widthPct),
    };
}

// How the user likes the teleprompter, kept for the next recordings.
export function usePrompterSettings() {
    const stored = useMethod("settings.get", { key: KEY }, { changes: [] });
    const [changed, setChanged] = useKept<PrompterSettings | null>("teleprompter", null);
    const saver = useAutosave(`setting ${KEY}`, (value: PrompterSettings) =>
        rpc("settings.set", { key: KEY, value }),
    );
    const settings = changed ?? tidy({ ...usual, ...(stored.data as Partial<PrompterSettings> | null) });
    function change(part: Partial<PrompterSettings>) {
        if (stored.isPending) return;
        const next = tidy({ ...settings, ...part });
        setChanged(next);
        saver.change(next);
    }
    return [settings, change] as const;
}
