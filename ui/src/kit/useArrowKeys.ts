import type { KeyboardEvent } from "react";
import { flushSync } from "react-dom";

const steps: Record<string, number> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 };

// One of several options is chosen and in the tab order; the arrows, Home and End choose another and focus it.
export function useArrowKeys<Value extends string>(
    options: { value: Value; disabled?: boolean }[],
    chosen: Value,
    onChoose: (value: Value) => void,
) {
    return (event: KeyboardEvent<HTMLElement>) => {
        const values = options.filter((option) => !option.disabled).map((option) => option.value);
        const step = steps[event.key];
        const at = values.includes(chosen) ? values.indexOf(chosen) : step > 0 ? -1 : 0;
        const next =
            step !== undefined
                ? values.at((at + step + values.length) % values.length)
                : { Home: values[0], End: values.at(-1) }[event.key];
        if (next === undefined) return;
        event.preventDefault();
        // Drawn at once, so that the next key already meets the new choice.
        flushSync(() => onChoose(next));
        event.currentTarget.querySelector<HTMLElement>('[tabindex="0"]')?.focus();
    };
}
