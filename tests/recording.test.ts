import { execFileSync } from "node:child_process";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { TrackRequest } from "../ui/src/api/contracts";
import { Backend } from "./backend";
import { startScreen } from "./desktop";

// A screen that goes on whether or not anybody keeps up with it. What is generated waits for the encoder.
let screen: Awaited<ReturnType<typeof startScreen>>;
let dataDir: string;
let backend: Backend;
const start = () => Backend.start({ dataDir, environment: { DISPLAY: screen.name, WAYLAND_DISPLAY: "" } });
beforeAll(async () => {
    screen = await startScreen();
    dataDir = mkdtempSync(join(tmpdir(), "vellamor-recording-"));
    backend = await start();
});
afterAll(async () => {
    await backend.stop();
    screen.stop();
    rmSync(dataDir, { recursive: true });
});

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

async function record(tracks: TrackRequest[]) {
    const { session, checks } = await backend.call("capture.preflight", {
        config: { title: "", tracks, segment_ms: 1000, video_kbps_estimate: 100, min_free_disk_mib: 1 },
    });
    if (!session) throw new Error(JSON.stringify(checks));
    await backend.call("capture.start", { session_id: session.id });
    await expect
        .poll(async () => (await backend.call("capture.status", {})).meters?.starting, { timeout: 20_000 })
        .toBe(false);
    return { id: { session_id: session.id }, pidFile: join(session.root_dir, "captura.pid") };
}

const desktop = (): TrackRequest => ({
    kind: "SCREEN",
    device_id: `x11:${screen.name}`,
    video_mode: null,
    region: null,
});

// As on an ever busier computer, the process gets a moment now and then only.
function slowDown(pidFile: string) {
    const recorder = Number(readFileSync(pidFile, "utf8"));
    const tell = (signal: NodeJS.Signals) => existsSync(pidFile) && process.kill(recorder, signal);
    let rest = 75;
    let timer = setTimeout(stop, 0);
    function stop() {
        tell("SIGSTOP");
        timer = setTimeout(goOn, rest);
        rest *= 1.01;
    }
    function goOn() {
        tell("SIGCONT");
        timer = setTimeout(stop, 25);
    }
    return () => {
        clearTimeout(timer);
        tell("SIGCONT");
    };
}

test("a recording on a busy computer keeps its end, and says that pictures are missing", async () => {
    const { id, pidFile } = await record([desktop()]);
    const goOn = slowDown(pidFile);
    const incidents = async () =>
        (await backend.call("capture.status", {})).session?.incidents.map(({ kind }) => kind);
    await expect.poll(incidents, { timeout: 60_000, interval: 500 }).toContain("DROPPED_FRAMES");
    const { meters } = await backend.call("capture.status", {});
    const stopped = backend.call("capture.stop", id);
    await wait(2_000);
    goOn();
    const session = await stopped;
    expect(session.state).toBe("READY_TO_EDIT");
    // Where other programs take their share too, more than the last moment may be missing, but never unsaid.
    const isThere = session.duration_ns > (meters?.elapsed_ns ?? 0) - 2e9;
    expect(isThere || session.incidents.some(({ kind }) => kind === "ENCODER_OVERLOAD")).toBe(true);
}, 90_000);

test("a kill of the program lets the recorder close its files", async () => {
    const { id, pidFile } = await record([desktop()]);
    await wait(1_500);
    const recorder = Number(readFileSync(pidFile, "utf8"));
    await backend.stop("SIGKILL");
    backend = await start();
    const { session, segments_recovered: recovered } = await backend.call("capture.recover", id);
    expect(existsSync(`/proc/${recorder}/cwd`)).toBe(false);
    expect(recovered).toBeGreaterThan(0);
    const [{ dir, segments }] = session.tracks;
    const last = join(session.root_dir, dir, segments.at(-1)?.file ?? "");
    // Only a file that was closed knows its length.
    const probe = ["-v", "error", "-show_entries", "format=duration", "-of", "csv=p=0", last];
    expect(Number(execFileSync("ffprobe", probe, { encoding: "utf8" }))).toBeGreaterThan(0);
}, 60_000);
