import type { KeyboardEvent } from "react";

const steps: Record<string, number> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 };

// One of several options is chosen and in the tab order; the arrows, Home and End choose another and focus it. Each has a
// button with a tabIndex, in the order of the options.
export function useArrowKeys<Value extends string>(
    options: { value: Value; disabled?: boolean }[],
    chosen: Value,
    onChoose: (value: Value) => void,
) {
    return (event: KeyboardEvent<HTMLElement>) => {
        const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>("[tabindex]")];
        const values = options.filter((option) => !option.disabled).map((option) => option.value);
        const step = steps[event.key];
        // The focus is where the last key led, also when the choice stands in the address and is drawn only later.
        const focused = options[buttons.indexOf(event.target as HTMLElement)]?.value ?? chosen;
        const at = values.includes(chosen) ? values.indexOf(focused) : step > 0 ? -1 : 0;
        const next =
            step !== undefined
                ? values.at((at + step + values.length) % values.length)
                : { Home: values[0], End: values.at(-1) }[event.key];
        if (next === undefined) return;
        event.preventDefault();
        onChoose(next);
        buttons[options.findIndex(({ value }) => value === next)]?.focus();
    };
}
