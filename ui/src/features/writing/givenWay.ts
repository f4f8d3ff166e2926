import { rpc } from "../../api/rpc";
import { isSame } from "../../hooks/merge";
import { notify } from "../../hooks/notify";

// As the versions call what another window's words have replaced.
const KEPT = "Lo escrito en otra ventana";

// Of paragraphs, by their ids.
type Texts = Map<string, string>;

// By the time that this is told, the user may be elsewhere.
type Written = { kind: "script" | "deck"; id: string; title: string };

// What lies between all that both begin and end with.
function addedTo(old: string, now: string) {
    const most = Math.min(old.length, now.length);
    let start = 0;
    while (start < most && old[start] === now[start]) start++;
    let end = 0;
    while (end < most - start && old.at(-1 - end) === now.at(-1 - end)) end++;
    return now.slice(start, now.length - end).trim();
}

// Whether a paragraph has lost what was written here since the text came from elsewhere.
export function hasGivenWay(known: Texts, before: Texts, now: Texts) {
    return [...before].some(([id, text]) => {
        const next = now.get(id);
        const own = addedTo(known.get(id) ?? "", text);
        return next !== undefined && next !== text && own !== "" && !next.includes(own);
    });
}

// Somebody who has read it first has changed it on purpose: then nothing was kept.
async function tell({ kind, id, title }: Written) {
    const all = await rpc("store.history", { entity_type: kind, entity_id: id }).catch(() => []);
    if (all[0]?.summary === KEPT)
        notify.warn(
            "Otra ventana ha cambiado un párrafo que has escrito aquí",
            `Se queda lo último que se ha escrito. Lo tuyo está en las versiones de «${title}».`,
        );
}

// Tells whoever has written a paragraph that another window's words have taken the place of his.
export class GivenWay {
    // As it was when it came from elsewhere the last time.
    #known: Texts | null = null;

    begin(texts: Texts) {
        this.#known ??= texts;
    }

    take(written: Written, before: Texts, now: Texts) {
        if (isSame([...before], [...now])) return;
        if (this.#known && hasGivenWay(this.#known, before, now)) void tell(written);
        this.#known = now;
    }
}
