import { createContext, type ReactNode, useContext, useEffect, useId } from "react";
import { create } from "zustand";
import { say, spokenText } from "./say";

// What was typed into a field that can't read it.
type Unread = {
    label: string;
    text: string;
    complaint: string;
    // What the field shows of its value, which still holds.
    instead: string;
    // The address at which it stands.
    place: string;
};

const useTexts = create<Record<string, Unread>>(() => ({}));

function forget(...names: string[]) {
    const texts = useTexts.getState();
    if (names.some((name) => name in texts))
        useTexts.setState(
            Object.fromEntries(Object.entries(texts).filter(([name]) => !names.includes(name))),
            true,
        );
}

// Names what the fields inside belong to: a form by the name that it has in useForm, or a part of a document. What such a
// field can't read is found again after a visit elsewhere, and unreadIn() tells of it wherever the user is.
export const FieldsOf = createContext("");

// Of one field. Without a name around it, the text goes with the field.
export function useUnread(label: ReactNode, shown: string) {
    const owner = useContext(FieldsOf);
    const id = useId();
    const isKept = owner !== "" && typeof label === "string";
    const name = isKept ? `${owner} ${label}` : id;
    const found = useTexts((texts) => texts[name]);
    // A value that comes from elsewhere takes its place.
    const isStale = found !== undefined && found.instead !== shown;
    useEffect(() => {
        if (isStale) forget(name);
    }, [isStale, name]);
    useEffect(() => (isKept ? undefined : () => forget(name)), [isKept, name]);
    return {
        now: isStale ? undefined : found,
        keep: (text: string, complaint: string) =>
            useTexts.setState({
                [name]: {
                    label: isKept ? label : "",
                    text,
                    complaint,
                    instead: shown,
                    place: window.location.pathname + window.location.search,
                },
            }),
        forget: () => forget(name),
    };
}

const namesIn = (owner: string) => Object.keys(useTexts.getState()).filter((name) => name.startsWith(owner));

// The texts that could not be read there.
export const allUnreadIn = (owner: string) => namesIn(owner).map((name) => useTexts.getState()[name]);

// The first of them, there or anywhere.
export const unreadIn = (owner = ""): Unread | undefined => allUnreadIn(owner)[0];

// Draws anew whoever asks that, once the answer may be another.
export const useUnreadTexts = () => useTexts();

export const forgetUnread = (owner: string) => forget(...namesIn(owner));

// No form goes out with a field that has not been understood: it leads there, and the field says what is wrong.
export function guardForms() {
    function onSubmit(event: SubmitEvent) {
        const field = (event.target as HTMLFormElement).querySelector<HTMLElement>("[data-unread]");
        if (!field) return;
        event.preventDefault();
        event.stopImmediatePropagation();
        // Who is there already hears nothing new by that.
        const complaint = document.getElementById(`${field.id}-error`);
        if (field === document.activeElement && complaint) say(spokenText(complaint));
        field.focus();
    }
    window.addEventListener("submit", onSubmit, { capture: true });
}
