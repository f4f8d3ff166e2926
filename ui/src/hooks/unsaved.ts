import { unreadIn } from "../kit/unread";
import { sectionForPath } from "../labels/navigation";

// What only the user himself stores, and the address at which he has begun to change it.
const changedForms = new Map<string, string>();

export function holdForm(name: string, isChanged: boolean) {
    if (!isChanged) changedForms.delete(name);
    else if (!changedForms.has(name))
        changedForms.set(name, window.location.pathname + window.location.search);
}

export const areFormsChanged = () => changedForms.size > 0 || unreadIn() !== undefined;

// What the program asks before it closes over it, and where that stands.
export function changedField(): { question: string; place: string } | null {
    const unread = unreadIn();
    if (unread)
        return {
            question: `${unread.label ? `«${unread.label}»: no` : "No"} se entiende «${unread.text.trim()}», así que no está guardado. ¿Cerrar sin guardarlo?`,
            place: unread.place,
        };
    const [place] = changedForms.values();
    if (place === undefined) return null;
    const where = sectionForPath(place.split("?")[0])?.label;
    return {
        question: `${where ? `En «${where}» hay` : "Hay"} cambios que no has guardado. ¿Cerrar sin guardarlos?`,
        place,
    };
}

// Whoever stays finds it before him.
export function leadTo(place: string) {
    if (window.location.pathname + window.location.search !== place) {
        window.history.pushState(null, "", place);
        window.dispatchEvent(new PopStateEvent("popstate"));
    }
    setTimeout(() => document.querySelector<HTMLElement>("[data-unread]")?.focus(), 300);
}
