import { configureConnection } from "../api/connection";
import { onAppEvent, startEventHub } from "../api/events";
import { rpc, toRpcError } from "../api/rpc";
import { applyEvent, shellStore } from "../hooks/program";
import { queries, refreshAfter } from "../hooks/queries";

async function readBootstrap() {
    const boot = await rpc("app.bootstrap");
    configureConnection(boot.local_base_url, boot.local_token);
    shellStore.setState({ boot, bootError: null, offlineMode: boot.offline_mode });
}

// What events have told since the question was asked is newer than the answer.
async function readJobs() {
    const before = shellStore.getState().jobs;
    const listed = await rpc("jobs.list", { only_active: false, limit: 50 });
    shellStore.setState(({ jobs }) => {
        const unchanged = listed.filter(({ id }) => jobs[id] === before[id]);
        return { jobs: { ...jobs, ...Object.fromEntries(unchanged.map((job) => [job.id, job])) } };
    });
}

function fail(failure: unknown) {
    const { message, recovery } = toRpcError(failure);
    shellStore.setState({ bootError: { message, recovery } });
}

export async function boot() {
    onAppEvent(applyEvent);
    onAppEvent(refreshAfter);
    try {
        await readBootstrap();
    } catch (failure) {
        return fail(failure);
    }
    let isFirst = true;
    startEventHub(() => {
        if (isFirst) {
            isFirst = false;
            readJobs().catch(fail);
            return;
        }
        // The connection was lost for a while; nobody knows what changed meanwhile.
        Promise.all([readBootstrap(), readJobs(), queries.invalidateQueries()]).catch(() => {});
    });
}
