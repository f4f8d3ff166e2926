import type { Script } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";

// As the versions call what another window's words have replaced.
const KEPT = "Lo escrito en otra ventana";

const textsOf = ({ scenes }: Script) =>
    new Map(scenes.flatMap(({ blocks }) => blocks.map(({ id, text }) => [id, text])));

// What lies between all that both begin and end with.
function addedTo(old: string, now: string) {
    const most = Math.min(old.length, now.length);
    let start = 0;
    while (start < most && old[start] === now[start]) start++;
    let end = 0;
    while (end < most - start && old.at(-1 - end) === now.at(-1 - end)) end++;
    return now.slice(start, now.length - end).trim();
}

// Whether a paragraph has lost what was written here since the script came from elsewhere.
export function hasGivenWay(known: Script, before: Script, now: Script) {
    const [old, later] = [textsOf(known), textsOf(now)];
    return [...textsOf(before)].some(([id, text]) => {
        const next = later.get(id);
        const own = addedTo(old.get(id) ?? "", text);
        return next !== undefined && next !== text && own !== "" && !next.includes(own);
    });
}

// Somebody who has read it first has changed it on purpose: then nothing was kept.
export async function tellGivenWay(id: string) {
    const versions = await rpc("store.history", { entity_type: "script", entity_id: id }).catch(() => []);
    if (versions[0]?.summary === KEPT)
        notify.warn(
            "Otra ventana ha cambiado un párrafo que has escrito aquí",
            "Se queda lo último que se ha escrito. Lo tuyo está en las versiones del guion.",
        );
}
