import { rememberedSize, useRememberedSize } from "./remembered";

const LETTERS = "atajos de una letra";

// Whoever dictates, or hits keys by accident, can do without the keys that are no more than a letter.
export const areLettersOn = () => rememberedSize(LETTERS, 1) === 1;

export function useLetters() {
    const [size, setSize] = useRememberedSize(LETTERS, 1);
    return [size === 1, (isOn: boolean) => setSize(Number(isOn))] as const;
}
