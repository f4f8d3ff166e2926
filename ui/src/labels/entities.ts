import { rpc } from "../api/rpc";
import type { IconName } from "../kit/icons";

type Entity = { label: string; icon?: IconName; address?: string };

// The kinds of stored records that the user meets, and the address that opens one when its id is added.
export const entities: Record<string, Entity> = {
    project: { label: "Proyecto", icon: "folder", address: "/archivo?proyecto=" },
    piece: { label: "Pieza", icon: "clapper", address: "/archivo?pieza=" },
    script: { label: "Guion", icon: "pen", address: "/escritorio?guion=" },
    session: { label: "Sesión", icon: "camera", address: "/montaje?sesion=" },
    transcript: { label: "Transcripción", icon: "text" },
    source: { label: "Fuente", icon: "book", address: "/revision?fuente=" },
    idea: { label: "Idea", icon: "bulb", address: "/ideas?idea=" },
    claim: { label: "Afirmación", icon: "shieldCheck", address: "/revision?afirmacion=" },
    deck: { label: "Láminas", icon: "slides", address: "/laminas?mazo=" },
    edl: { label: "Edición", icon: "scissors" },
    export: { label: "Exportación", icon: "download" },
    line: { label: "Línea editorial" },
    series: { label: "Serie" },
};

// Where the user finds a stored record. A transcript is shown with the recording that it belongs to.
export async function addressOf(kind: string, id: string): Promise<string> {
    if (kind === "transcript") {
        const { session_id: session } = await rpc("store.transcript", { id });
        return `${entities.session.address}${session}`;
    }
    const address = entities[kind]?.address;
    return address ? address + id : "/archivo";
}
