import { flushSync } from "react-dom";
import { catchFocus, takeFocus } from "../../kit/focus";
import type { Editor, useEditorOf } from "./editing/editor";
import { ELEMENT_FORM, type PanelTab } from "./panel/Panel";

// In the strip.
export const currentSlide = () => document.querySelector<HTMLElement>("[data-slide][aria-current]");

type Base = ReturnType<typeof useEditorOf>;
type Around = {
    setTab: (tab: PanelTab) => void;
    showPanel: () => void;
    closeDialog: () => void;
};

// What is done to a deck also leads to where one goes on with it: the panel shows the form, and the focus follows.
export function leading(base: Base, { setTab, showPanel, closeDialog }: Around) {
    const write: Editor["write"] = (isGoingOn = false) => {
        flushSync(() => {
            setTab("componente");
            showPanel();
        });
        const form = document.getElementById(ELEMENT_FORM);
        const text = form?.querySelector<HTMLInputElement>("input[type=text], textarea");
        const field = isGoingOn
            ? text
            : form?.querySelector<HTMLInputElement>("[data-first-focus], input, textarea");
        field?.focus();
        if (isGoingOn) field?.setSelectionRange(field.value.length, field.value.length);
    };
    return {
        ...base,
        write,
        addSlide(label, added) {
            flushSync(() => {
                base.addSlide(label, added);
                setTab("lamina");
            });
            // On the first text of the new slide, where one begins to write.
            const first = added.elements.find(({ content }) => "text" in content);
            const box = first && document.querySelector<HTMLElement>(`[data-element="${first.id}"]`);
            takeFocus(box ?? currentSlide());
        },
        // The keys go on with the copy, which is the last of its slide.
        duplicateElement() {
            const isAdded = flushSync(() => base.duplicateElement());
            if (isAdded)
                takeFocus([...document.querySelectorAll<HTMLElement>("[data-element]")].at(-1) ?? null);
            return isAdded;
        },
        removeElement(id) {
            flushSync(() => base.removeElement(id));
            // What had the focus has gone with it, and the strip has it until somebody wants it.
            const next = document.querySelector<HTMLElement>("[data-element]");
            if (document.activeElement === currentSlide()) next?.focus();
            else catchFocus(next ?? currentSlide());
        },
        select(nextSlide, nextElement) {
            base.select(nextSlide, nextElement);
            if (nextElement) setTab("componente");
        },
        go({ slide: wanted, elementId }) {
            flushSync(() => {
                closeDialog();
                base.select(wanted?.id, elementId);
                setTab("lamina");
                showPanel();
            });
            if (elementId) write();
        },
    } satisfies Omit<Editor, "open" | "resources" | "fonts">;
}
