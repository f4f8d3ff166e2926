import { configureConnection } from "../api/connection";
import { onAppEvent, startEventHub } from "../api/events";
import { rpc, toRpcError } from "../api/rpc";
import { tellInterrupted } from "../hooks/longWork";
import { applyEvent, learnJobs, shellStore } from "../hooks/program";
import { queries, refreshAfter } from "../hooks/queries";
import { saverOf } from "../hooks/saver";
import { rememberSizes } from "../kit/remembered";

async function readBootstrap() {
    const boot = await rpc("app.bootstrap");
    configureConnection(boot.local_base_url, boot.local_token);
    shellStore.setState({ boot, bootError: null, offlineMode: boot.offline_mode });
}

// What events have told since the question was asked is newer than the answer.
async function readJobs() {
    const before = shellStore.getState().jobs;
    // However many have been queued since: those that haven't ended count, and can be cancelled.
    const [newest, active] = await Promise.all([
        rpc("jobs.list", { only_active: false, limit: 50 }),
        rpc("jobs.list", { only_active: true, limit: 500 }),
    ]);
    const known = new Set(newest.map(({ id }) => id));
    const listed = [...newest, ...active.filter(({ id }) => !known.has(id))];
    const { jobs } = shellStore.getState();
    learnJobs(listed.filter(({ id }) => jobs[id] === before[id]));
    // Whoever can't be told now still finds them among the jobs.
    tellInterrupted(listed).catch(() => {});
}

async function readRecording() {
    const before = shellStore.getState().recording;
    const { session, active } = await rpc("capture.status");
    if (shellStore.getState().recording !== before) return;
    shellStore.setState({
        recording: active && session ? { sessionId: session.id, state: session.state } : null,
    });
}

const SIZES = "ui.disposicion";

async function readSizes() {
    const stored = await rpc("settings.get", { key: SIZES });
    rememberSizes((stored ?? {}) as Record<string, number>, (sizes) =>
        saverOf(`setting ${SIZES}`).change(() => rpc("settings.set", { key: SIZES, value: sizes })),
    );
}

function fail(failure: unknown) {
    const { message, recovery } = toRpcError(failure);
    shellStore.setState({ bootError: { message, recovery } });
}

export async function boot() {
    onAppEvent(applyEvent);
    onAppEvent(refreshAfter);
    try {
        readSizes().catch(() => {});
        await readBootstrap();
    } catch (failure) {
        return fail(failure);
    }
    let isFirst = true;
    startEventHub(() => {
        readRecording().catch(() =>
            shellStore.setState(({ recording }) => ({ recording: recording ?? null })),
        );
        if (isFirst) {
            isFirst = false;
            readJobs().catch(fail);
            return;
        }
        // The connection was lost for a while; nobody knows what changed meanwhile.
        Promise.all([readBootstrap(), readJobs(), queries.invalidateQueries()]).catch(() => {});
    });
}
