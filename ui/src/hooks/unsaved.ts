import { unreadIn } from "../kit/unread";
import { sectionForPath } from "../labels/navigation";

type Field = { place: string; label: string };

// What only the user himself stores, and the field in which he has begun to change it.
const changedForms = new Map<string, Field>();

const labelOf = (element: Element | null) =>
    (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement
        ? element.labels?.[0]?.textContent
        : null
    )?.trim() ?? "";

export function holdForm(name: string, isChanged: boolean) {
    if (!isChanged) changedForms.delete(name);
    else if (!changedForms.has(name))
        changedForms.set(name, {
            place: window.location.pathname + window.location.search,
            label: labelOf(document.activeElement),
        });
}

export const areFormsChanged = () => changedForms.size > 0 || unreadIn() !== undefined;

// What the program asks before it closes over it, and where that stands.
export function changedField(): (Field & { question: string }) | null {
    const unread = unreadIn();
    if (unread)
        return {
            question: `${unread.label ? `«${unread.label}»: no` : "No"} se entiende «${unread.text.trim()}», así que no está guardado. ¿Cerrar sin guardarlo?`,
            place: unread.place,
            label: unread.label,
        };
    const [field] = changedForms.values();
    if (!field) return null;
    const where = sectionForPath(field.place.split("?")[0])?.label;
    const what = field.label ? `has cambiado «${field.label}» y no lo` : "hay cambios que no";
    const question = `${where ? `En «${where}» ` : ""}${what} has guardado. ¿Cerrar sin guardar los cambios?`;
    return { ...field, question: question[0].toUpperCase() + question.slice(1) };
}

// Whoever stays finds it before him.
export function leadTo({ place, label }: Field) {
    if (window.location.pathname + window.location.search !== place) {
        window.history.pushState(null, "", place);
        window.dispatchEvent(new PopStateEvent("popstate"));
    }
    setTimeout(() => {
        const unread = document.querySelector<HTMLElement>("[data-unread]");
        const fields = [...document.querySelectorAll<HTMLElement>("input, textarea")];
        (unread ?? fields.find((field) => label !== "" && labelOf(field) === label))?.focus();
    }, 300);
}
