import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Track, TrackRequest } from "../ui/src/api/contracts";
import { Backend } from "./backend";
import { startScreen, startSound } from "./desktop";

// The program and its recorders see other clocks from one moment to the next.
const folder = mkdtempSync(join(tmpdir(), "vellamor-sleep-"));
const leaps = join(folder, "leaps");
function showClocks(dayAhead: number, slept: number) {
    const nanoseconds = [dayAhead, slept].map((seconds) => BigInt(Math.round(seconds * 1e9)));
    writeFileSync(leaps, new BigInt64Array(nanoseconds), { flag: "r+" });
}

let screen: Awaited<ReturnType<typeof startScreen>>;
let sound: Awaited<ReturnType<typeof startSound>>;
let backend: Backend;
beforeAll(async () => {
    screen = await startScreen();
    sound = await startSound();
    writeFileSync(leaps, new BigInt64Array(2));
    backend = await Backend.start({
        dataDir: join(folder, "data"),
        environment: {
            ...sound.environment,
            DISPLAY: screen.name,
            WAYLAND_DISPLAY: "",
            ASAN_OPTIONS: "verify_asan_link_order=0:detect_leaks=0",
            LD_PRELOAD: resolve(import.meta.dirname, "../build/test/libleaping-clocks.so"),
            VELLAMOR_LEAPS: leaps,
        },
    });
});
afterAll(async () => {
    await backend.stop();
    await sound.stop();
    screen.stop();
    rmSync(folder, { recursive: true });
});

const wait = (ms: number) => new Promise((resume) => setTimeout(resume, ms));
const seconds = ({ segments }: Track) =>
    segments.reduce((sum, { start_ns: start, end_ns: end }) => sum + (end - start) / 1e9, 0);

test("a recording goes on after a sleep and when the clock is set back, with picture and sound together", async () => {
    const tracks: TrackRequest[] = [
        { kind: "SCREEN", device_id: `x11:${screen.name}` },
        { kind: "SYSTEM_AUDIO", device_id: "pulse:loudspeaker.monitor" },
    ];
    const { session, checks } = await backend.call("capture.preflight", {
        config: { title: "", tracks, segment_ms: 1000, video_kbps_estimate: 100, min_free_disk_mib: 1 },
    });
    if (!session) throw new Error(JSON.stringify(checks));
    const id = { session_id: session.id };
    const record = async (pauses: number) => {
        await expect
            .poll(
                async () => {
                    const { session, meters } = await backend.call("capture.status", id);
                    return !meters?.starting && session?.pauses.length;
                },
                { timeout: 30_000 },
            )
            .toBe(pauses);
        await wait(3_000);
    };
    await backend.call("capture.start", id);
    await record(0);
    showClocks(150.3, 150.3);
    await record(1);
    showClocks(-3449.7, 150.3);
    await record(2);
    const stopped = await backend.call("capture.stop", id);

    const ofAllTracks = stopped.incidents.filter(({ track_id: track }) => !track);
    expect(ofAllTracks.map(({ message, outcome }) => `${message} ${outcome}`)).toEqual([
        expect.stringMatching(/^El equipo ha estado en reposo\. Faltan 2 min \d+ s\. /),
        expect.stringMatching(/^Se ha cambiado la hora del equipo\. Faltan \d+(,\d)? s\. /),
    ]);
    const [picture, heard] = stopped.tracks;
    const recorded = stopped.duration_ns / 1e9;
    // A busy computer loses some seconds of pictures. Times that follow the wrong clock are minutes away.
    expect(Math.abs(seconds(picture) - recorded)).toBeLessThan(10);
    expect(Math.abs(seconds(heard) - recorded)).toBeLessThan(10);
    // A second more than the clocks told is thirty pictures that nobody has lost.
    expect(picture.frames_dropped).toBeLessThan(recorded * 30);
    for (const { segments } of stopped.tracks)
        for (const [index, { start_ns: start }] of segments.slice(1).entries())
            expect(start).toBeGreaterThanOrEqual(segments[index].end_ns);
}, 120_000);
