import { execFileSync } from "node:child_process";
import { randomUUID } from "node:crypto";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type {
    EditDecisionList,
    EdlItemKind,
    EdlTrackKind,
    Keyframe,
    RenderedPreview,
} from "../ui/src/api/contracts";
import { Backend } from "./backend";
import { closeBrowser, openPage } from "./browser";

let backend: Backend;

beforeAll(async () => {
    backend = await Backend.start();
});

afterAll(async () => {
    await closeBrowser();
    await backend.stop();
});

async function endOf(job: { id: string }) {
    for (;;) {
        const { state, error, result } = await backend.call("jobs.get", { id: job.id });
        if (state === "SUCCEEDED") return result;
        if (state !== "QUEUED" && state !== "RUNNING") throw error ?? new Error(state);
        await new Promise((resume) => setTimeout(resume, 200));
    }
}

const ns = (seconds: number) => seconds * 1e9;

function keys(...values: [at: number, value: number][]): Keyframe[] {
    return values.map(([at, value]) => ({ at_ns: ns(at), value, easing: "LINEAR" }));
}

function add(edl: EditDecisionList, on: EdlTrackKind, start: number, end: number, kind: EdlItemKind) {
    const item = {
        id: randomUUID(),
        timeline: { start_ns: ns(start), end_ns: ns(end) },
        kind,
        enabled: true,
    };
    const track = edl.tracks.find((one) => one.kind === on);
    if (track) track.items = [...track.items, item];
    else
        edl.tracks.push({
            id: randomUUID(),
            kind: on,
            name: on,
            items: [item],
            muted: false,
            locked: false,
            hidden: false,
        });
}

// A screen with the speaker in a corner, cut once.
async function makePiece() {
    const session = await backend.call("media.dev_fixture_session", { seconds: 6, with_screen: true });
    await endOf(await backend.call("media.build_derivatives", { session_id: session.id }));
    const { edl } = await backend.call("media.edl_create", {
        session_id: session.id,
        range: { start_ns: 0, end_ns: ns(6) },
        cuts: [{ start_ns: ns(2), end_ns: ns(3) }],
        aspect: "HORIZONTAL16X9",
        title: "Comparada",
    });
    add(edl, "MASKS", 0.5, 2, {
        type: "MASK",
        effect: "SOLID",
        x: keys([0.5, 0.1], [2, 0.6]),
        y: keys([0, 0.2]),
        w: keys([0, 0.3]),
        h: keys([0, 0.25]),
        strength: 0.5,
        needs_manual_review: true,
        privacy_finding_id: null,
    });
    add(edl, "OVERLAYS", 2.5, 3.5, {
        type: "ZOOM",
        scale: keys([2.5, 1], [3, 2]),
        center_x: keys([2.5, 0.7]),
        center_y: keys([2.5, 0.6]),
        auto: false,
        needs_manual_review: false,
    });
    add(edl, "OVERLAYS", 3.5, 5, {
        type: "REGION_HIGHLIGHT",
        x: keys([3.5, 0.2]),
        y: keys([3.5, 0.3]),
        w: keys([3.5, 0.4]),
        h: keys([3.5, 0.4]),
        focus: true,
        dim_opacity: 0.7,
        color: null,
        needs_manual_review: false,
    });
    add(edl, "TRANSITIONS", 0, 1, { type: "TRANSITION", style: "FADE", duration_ms: 1000 });
    add(edl, "TRANSITIONS", 1.9, 2.1, { type: "TRANSITION", style: "CROSSFADE", duration_ms: 600 });
    add(edl, "SUBTITLES", 1, 5, {
        type: "SUBTITLE",
        text: "La tensión alta no duele,\npero conviene medirla.",
    });
    return backend.call("media.edl_save", { edl, summary: "Comparada" });
}

// Two pixels are a hundredth of the frame.
const WIDTH = 200;
const HEIGHT = 112;
const NEAR = 2;

function frameOf(video: string, at: number) {
    const options = ["-v", "error", "-ss", String(at), "-i", video, "-frames:v", "1"];
    const raw = ["-vf", `scale=${WIDTH}:${HEIGHT}:flags=area`, "-pix_fmt", "gray", "-f", "rawvideo", "-"];
    return [...execFileSync("ffmpeg", [...options, ...raw])];
}

function pictureOf(page: Page) {
    return page.getByRole("img", { name: "Vista previa" }).evaluate(
        (element, [width, height]) => {
            const small = new OffscreenCanvas(width, height).getContext("2d");
            if (!small) throw new Error("no canvas");
            small.imageSmoothingQuality = "high";
            small.drawImage(element as HTMLCanvasElement, 0, 0, width, height);
            const { data } = small.getImageData(0, 0, width, height);
            return Array.from(
                { length: width * height },
                (_, pixel) =>
                    0.299 * data[4 * pixel] + 0.587 * data[4 * pixel + 1] + 0.114 * data[4 * pixel + 2],
            );
        },
        [WIDTH, HEIGHT],
    );
}

// The part of one picture that has nothing like it near the same place of the other.
function missingIn(other: number[], one: number[]) {
    const missing = one.filter((value, pixel) => {
        const [x, y] = [pixel % WIDTH, Math.floor(pixel / WIDTH)];
        let [least, most] = [255, 0];
        for (let row = Math.max(0, y - NEAR); row <= Math.min(HEIGHT - 1, y + NEAR); ++row)
            for (let column = Math.max(0, x - NEAR); column <= Math.min(WIDTH - 1, x + NEAR); ++column) {
                const near = other[row * WIDTH + column];
                least = Math.min(least, near);
                most = Math.max(most, near);
            }
        return value < least - 24 || value > most + 24;
    });
    return missing.length / one.length;
}

test("the editor shows what a render makes of a piece", { timeout: 300_000 }, async () => {
    const edl = await makePiece();
    const range = { start_ns: 0, end_ns: edl.duration_ns };
    const exact = (await endOf(
        await backend.call("media.preview_render", { edl, range }),
    )) as RenderedPreview;
    const page = await openPage(backend, `/montaje?pieza=${edl.piece_id}`);
    await page.getByRole("img", { name: "Vista previa" }).waitFor();

    let frame = 0;
    // In the fade, under the mask, on both sides of the crossfaded cut, in the zoom and beside the region.
    for (const next of [10, 40, 57, 63, 95, 130]) {
        for (; frame + 30 <= next; frame += 30) await page.keyboard.press("Shift+ArrowRight");
        for (; frame < next; ++frame) await page.keyboard.press("ArrowRight");
        const wanted = frameOf(exact.path, Math.max(0, frame - 0.5) / 30);
        await expect
            .poll(
                async () => {
                    const shown = await pictureOf(page);
                    return Math.max(missingIn(shown, wanted), missingIn(wanted, shown));
                },
                { timeout: 40_000, message: `frame ${frame}` },
            )
            .toBeLessThan(0.003);
    }
    await page.close();
});
