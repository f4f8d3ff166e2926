import { rememberedSize, useRememberedSize } from "./remembered";

const LETTERS = "atajos de una letra";

const TEXTS = "textarea, input:not([type=checkbox], [type=radio], [type=range], [type=button])";

// Whoever presses Tab within a text may want room there, and types on without a look: his letters are no commands, and
// the blanks between his words press no button.
let typesOn: "no" | "maybe" | "yes" = "no";

// Is told of every key and click before anybody else.
export function followTyping(event: KeyboardEvent | PointerEvent) {
    const key = event instanceof KeyboardEvent ? event.key : "";
    const element = document.activeElement as HTMLElement | null;
    if (key === "Tab" && !event.shiftKey)
        typesOn = element?.isContentEditable || element?.matches("textarea") ? "maybe" : "no";
    // There is another text by now, and all of it belongs there.
    else if (element?.isContentEditable || element?.matches(TEXTS)) typesOn = "no";
    else if (key === " " && typesOn === "yes") event.preventDefault();
    else if (key.length === 1 && key !== " " && typesOn !== "no") typesOn = "yes";
    else if (key !== "Shift") typesOn = "no";
}

// Whoever dictates, or hits keys by accident, can do without the keys that are no more than a letter.
export const areLettersOn = () => typesOn === "no" && rememberedSize(LETTERS, 1) === 1;

export function useLetters() {
    const [size, setSize] = useRememberedSize(LETTERS, 1);
    return [size === 1, (isOn: boolean) => setSize(Number(isOn))] as const;
}
