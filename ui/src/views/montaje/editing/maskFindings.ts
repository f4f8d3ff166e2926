import type { EdlItem, EdlTrack, RecordingSession } from "../../../api/contracts";
import { RpcError, rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { count } from "../../../kit/format";
import type { PlayerControl } from "../../../kit/playerControl";
import { masksFor } from "../list/findingMasks";
import { joinedProposals } from "../list/hiddenPlaces";
import { withNewItem } from "../list/items";
import type { OpenList } from "./openList";

function failure(message: string, recovery?: string) {
    return new RpcError({ code: "CONFLICT", message, recovery, retryable: false });
}

function withFindings(mask: EdlItem, [first, ...more]: string[]): EdlItem {
    const { kind } = mask;
    if (kind.type !== "MASK") return mask;
    return {
        ...mask,
        kind: { ...kind, privacy_finding_id: first, ...(more.length > 0 && { more_finding_ids: more }) },
    };
}

// Hides in the piece what a scan has found, and returns once that is stored. There is one mask for all that stands
// together.
export async function maskFindings(
    open: OpenList,
    session: RecordingSession,
    label: string,
    subject: { subject_type: string; subject_id: string },
    findings: string[],
) {
    const proposals = await rpc("privacy.mask_proposals", subject);
    const wanted = new Set(findings);
    const joined = joinedProposals(proposals.filter(({ finding_id: id }) => wanted.has(id)));
    if (joined.length === 0)
        throw failure(
            "Esto no se ve en ninguna imagen grabada, así que una máscara no lo taparía.",
            "Busca en los textos e imágenes que has añadido a la pieza.",
        );
    const masks = joined.flatMap(({ proposal, findings }) =>
        masksFor(open.list, session, proposal).map((mask) => withFindings(mask, findings)),
    );
    if (masks.length === 0)
        throw failure(
            "Lo que enseñaba el aviso ya no se ve en esta pieza.",
            "Si has cambiado el montaje, expórtalo de nuevo: el reescaneo mira el vídeo nuevo.",
        );
    const ids = new Set(masks.map(({ id }) => id));
    const holdsMasks = ({ items }: EdlTrack) => items.some(({ id }) => ids.has(id));
    const { tracks } = open.edit(label, (edl) => {
        const masked = masks.reduce((list, mask) => withNewItem(list, "MASKS", mask), edl);
        // On a hidden track they would hide nothing.
        const seen = (track: EdlTrack) => (holdsMasks(track) ? { ...track, hidden: false } : track);
        return { ...masked, tracks: masked.tracks.map(seen) };
    });
    if (!tracks.some(holdsMasks))
        throw failure("El montaje está cambiando en este momento.", "Vuelve a intentarlo cuando termine.");
    await open.save();
    return masks;
}

// What a link asks for: one finding of the recording, or all that the piece shows.
export async function maskAsked(
    open: OpenList,
    session: RecordingSession,
    player: PlayerControl,
    asked: string,
) {
    const subject = { subject_type: "session_frames", subject_id: session.id };
    const found = await rpc("privacy.findings", { ...subject, only_pending: true });
    const { data } = await rpc("privacy.shown_data", { piece_id: open.list.piece_id });
    const isLeft = (id: string) => data.some((datum) => datum.finding_id === id && datum.open.length > 0);
    const wanted = found.map(({ id }) => id).filter((id) => isLeft(id) && (asked === "todo" || id === asked));
    if (wanted.length === 0) return;
    const [first] = await maskFindings(open, session, "Máscaras de privacidad", subject, wanted);
    player.seek(first.timeline.start_ns);
    notify.ok(
        count(wanted.length, "dato tapado", "datos tapados"),
        "Mira cada máscara en todo su intervalo y confírmala; después vuelve a firmar la revisión.",
    );
}
