import type { AppEvent, IncidentKind, IncidentRecorded } from "../api/contracts";
import { RpcError, rpc } from "../api/rpc";
import { dismissNotice, notify } from "./notify";

type Take = { id: string; title: string };

// The notices that are shown, by the take that they tell of.
const shown = new Map<string, number[]>();
const toldIncidents = new Map<string, { notice: number; at: number }>();

// Names the take, since the user may have gone on to the next one.
export function warnOfTake({ id, title }: Take, message: string, body?: string) {
    const notice = notify.warn(title ? `${title}: ${message}` : message, body);
    shown.set(id, [...(shown.get(id) ?? []), notice]);
    return notice;
}

// Once something newer is said of the whole take.
export function forgetWarnings(id: string) {
    for (const notice of shown.get(id) ?? []) dismissNotice(notice);
    shown.delete(id);
}

// They say with what is recorded now, which is true of the last one alone.
const changes: IncidentKind[] = ["DEVICE_CHANGED", "DISPLAY_CHANGED"];

// What becomes of it later takes the place of what was told first.
async function tellIncident({ session_id: id, incident }: IncidentRecorded) {
    const { session } = await rpc("capture.status", { session_id: id });
    const { kind, track_id: track, at_ns: at, wallclock, message, outcome } = incident;
    const name = changes.includes(kind) ? `${id} ${track} ${kind}` : `${id} ${wallclock} ${message}`;
    const before = toldIncidents.get(name);
    if (before && before.at > at) return;
    if (before) dismissNotice(before.notice);
    const take = { id, title: session?.title ?? "" };
    toldIncidents.set(name, { notice: warnOfTake(take, message, outcome), at });
}

async function forgetIfGone(id: string) {
    await rpc("store.session", { id }).catch((failure) => {
        if (failure instanceof RpcError && failure.isGone) forgetWarnings(id);
    });
}

// They go with their take, and when another one is recorded. What they say stands among its incidents.
export function followTakes({ type, payload }: AppEvent) {
    if (type === "CAPTURE_INCIDENT") void tellIncident(payload).catch(() => {});
    else if (type === "ENTITY_CHANGED" && payload.entity === "session" && shown.has(payload.id))
        void forgetIfGone(payload.id);
    else if (type === "RECORDING_STATE_CHANGED" && payload.state === "RECORDING")
        for (const id of shown.keys()) if (id !== payload.session_id) forgetWarnings(id);
}
