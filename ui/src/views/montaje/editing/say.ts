import { create } from "zustand";

// What a key has done, for those who don't see it.
export const useSaid = create<{ text: string }>(() => ({ text: "" }));

export function say(text: string) {
    // The same text again is only read when it differs.
    useSaid.setState(({ text: last }) => ({ text: last === text ? `${text}\u00a0` : text }));
}
