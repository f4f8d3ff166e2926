import { spawnSync } from "node:child_process";
import { once } from "node:events";
import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { type AddressInfo, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Backend } from "./backend";
import {
    bareWindow,
    Desktop,
    desktopEnvironment,
    driverEnvironment,
    program,
    startScreen,
    startSound,
} from "./desktop";
import { storeScript } from "./scripts";

let screen: Awaited<ReturnType<typeof startScreen>>;
let folder: string;
beforeAll(async () => {
    screen = await startScreen();
    folder = mkdtempSync(join(tmpdir(), "vellamor-test-"));
});
afterAll(() => {
    screen.stop();
    rmSync(folder, { recursive: true });
});

test("shows the page, which calls the backend, hears its events and chooses folders", async () => {
    const desktop = new Desktop({ DISPLAY: screen.name, VELLAMOR_DATA_DIR: join(folder, "datos") });
    await desktop.run(async () => {
        while (!document.querySelector("#contenido h1")) await new Promise(requestAnimationFrame);
    });

    const heard = await desktop.run(async () => {
        const event = new Promise((hear) =>
            window.addEventListener("vellamor://event", (event) => hear((event as CustomEvent).detail), {
                once: true,
            }),
        );
        const request = { cmd: "egress.set_offline", args: { offline: true } };
        const reply = JSON.parse((await window.vellamor?.call(JSON.stringify(request))) ?? "null");
        return { reply, event: await event };
    });
    expect(heard.reply).toMatchObject({ ok: true });
    expect(heard.event).toEqual({ type: "CONNECTIVITY_CHANGED", payload: { online: false } });

    const chosen = join(folder, "elegida");
    mkdirSync(chosen);
    desktop.choose(chosen);
    const picked = await desktop.run(() => window.vellamor?.call('{"cmd":"dialog.pick_directory"}'));
    expect(JSON.parse(picked ?? "")).toEqual({ ok: true, data: chosen });

    expect(await desktop.close()).toBe(0);
});

test("a screen reader is told what changes in the page", async () => {
    const desktop = new Desktop({ DISPLAY: screen.name, VELLAMOR_DATA_DIR: join(folder, "voz") });
    await desktop.run(async () => {
        while (!document.querySelector("#contenido h1")) await new Promise(requestAnimationFrame);
        document.querySelector("main")?.insertAdjacentHTML("beforeend", "<p role=status>Todo guardado</p>");
    });
    expect(await desktop.heard()).toContain("Todo guardado");
    expect(await desktop.close()).toBe(0);
});

test("plays recordings", async () => {
    const dataDir = join(folder, "video");
    const path = join(dataDir, "proyectos", "toma.mp4");
    mkdirSync(join(dataDir, "proyectos"), { recursive: true });
    const inputs = ["-f", "lavfi", "-i", "testsrc=duration=1", "-f", "lavfi", "-i", "sine=duration=1"];
    spawnSync("ffmpeg", [...inputs, "-c:v", "libx264", "-pix_fmt", "yuv420p", "-c:a", "aac", path]);
    const desktop = new Desktop({ DISPLAY: screen.name, VELLAMOR_DATA_DIR: dataDir });
    const seconds = await desktop.run(async (path) => {
        const { data } = JSON.parse((await window.vellamor?.call('{"cmd":"app.bootstrap"}')) ?? "");
        const video = document.createElement("video");
        video.preload = "metadata";
        video.src = `${data.local_base_url}/media/${data.local_token}?path=${encodeURIComponent(path)}`;
        await new Promise((loaded) => video.addEventListener("loadedmetadata", loaded));
        const end = new Promise((end) => video.addEventListener("ended", end));
        await video.play();
        await end;
        return video.currentTime;
    }, path);
    expect(seconds).toBeCloseTo(1, 0);
    expect(await desktop.close()).toBe(0);
});

test("where there is sound, films begin at once and go on at any speed", async () => {
    const dataDir = join(folder, "sonido");
    const path = join(dataDir, "proyectos", "toma.mp4");
    mkdirSync(join(dataDir, "proyectos"), { recursive: true });
    const inputs = ["-f", "lavfi", "-i", "testsrc=s=320x180:d=60", "-f", "lavfi", "-i", "sine=d=60"];
    spawnSync("ffmpeg", [...inputs, "-c:v", "libx264", "-pix_fmt", "yuv420p", "-c:a", "aac", path]);
    const sound = await startSound();
    const desktop = new Desktop({ DISPLAY: screen.name, VELLAMOR_DATA_DIR: dataDir, ...sound.environment });
    const { waited, stops } = await desktop.run(async (path) => {
        const { data } = JSON.parse((await window.vellamor?.call('{"cmd":"app.bootstrap"}')) ?? "");
        const video = document.createElement("video");
        video.preload = "metadata";
        const load = async () => {
            const loaded = new Promise((loaded) =>
                video.addEventListener("loadeddata", loaded, { once: true }),
            );
            video.src = `${data.local_base_url}/media/${data.local_token}?path=${encodeURIComponent(path)}`;
            await loaded;
        };
        // Says whether it stands still.
        const stops = async (patience: number) => {
            const start = video.currentTime;
            const ordered = performance.now();
            void video.play().catch(() => {});
            while (video.currentTime < start + 0.1) {
                if (performance.now() - ordered > patience) return true;
                await new Promise(requestAnimationFrame);
            }
            return false;
        };
        await load();
        // It would stand still for as long as it was open.
        await new Promise((resume) => setTimeout(resume, 8000));
        const ordered = performance.now();
        await stops(60_000);
        const waited = performance.now() - ordered;
        let count = 0;
        for (let change = 0; change < 30; change++) {
            video.pause();
            video.playbackRate = [2, 4, 1][change % 3];
            if (!(await stops(10_000))) continue;
            count++;
            await load();
        }
        return { waited, stops: count };
    }, path);
    expect(waited).toBeLessThan(7000);
    // One of five would stand still for good. One of some hundreds still does, and the player loads it again.
    expect(stops).toBeLessThan(3);
    expect(await desktop.close()).toBe(0);
    await sound.stop();
});

test("films go on however busy the page is", async () => {
    const dataDir = join(folder, "sin-pausa");
    const path = join(dataDir, "proyectos", "toma.mp4");
    mkdirSync(join(dataDir, "proyectos"), { recursive: true });
    // Noise needs much room, so that the film's supply is soon used up.
    const picture = ["-f", "lavfi", "-i", "testsrc=size=320x180:duration=60,noise=alls=40:allf=t"];
    const format = ["-c:v", "libx264", "-preset", "ultrafast", "-qp", "16", "-pix_fmt", "yuv420p"];
    spawnSync("ffmpeg", [...picture, ...format, "-movflags", "+faststart", path]);
    const desktop = new Desktop({ DISPLAY: screen.name, VELLAMOR_DATA_DIR: dataDir });
    await desktop.run(async (path) => {
        const { data } = JSON.parse((await window.vellamor?.call('{"cmd":"app.bootstrap"}')) ?? "");
        const pause = (ms: number) => new Promise((resume) => setTimeout(resume, ms));
        const film = async () => {
            const video = document.createElement("video");
            video.preload = "metadata";
            video.src = `${data.local_base_url}/media/${data.local_token}?path=${encodeURIComponent(path)}`;
            await new Promise((loaded) => video.addEventListener("loadedmetadata", loaded));
            video.playbackRate = 4;
            await video.play();
            return video;
        };
        const films = await Promise.all([film(), film(), film(), film()]);
        for (let turn = 0; turn < 10; turn++) {
            const end = Date.now() + 500;
            while (Date.now() < end);
            await pause(50);
        }
        // One that stands still would do so for ever.
        const places = films.map((video) => video.currentTime);
        while (films.some((video, index) => !video.ended && video.currentTime === places[index]))
            await pause(50);
    }, path);
    expect(await desktop.close()).toBe(0);
});

test("a page that stands still is noticed, and a film that would hold it up for good is let go", async () => {
    const desktop = new Desktop({ DISPLAY: screen.name, VELLAMOR_DATA_DIR: join(folder, "parada") });
    await desktop.run(async () => {
        while (!document.querySelector("#contenido h1")) await new Promise(requestAnimationFrame);
        setTimeout(() => {
            const end = Date.now() + 15_000;
            while (Date.now() < end);
        }, 100);
    });
    // Which film hangs when is up to chance, so only its helper is looked for.
    const helper = resolve(import.meta.dirname, "../build/test/lib/vellamor/libvellamor-page.so");
    expect(
        spawnSync("sh", ["-c", `grep -l "${helper}" /proc/[0-9]*/maps 2>/dev/null`]).stdout.length,
    ).toBeGreaterThan(0);
    // By now it stands still, however quick the computer is.
    await new Promise((resume) => setTimeout(resume, 1000));
    await desktop.press("a");
    await desktop.cancelDialog();
    expect(await desktop.run(() => 1)).toBe(1);
    expect(await desktop.close()).toBe(0);
});

test("live pictures leave room for films, however often they are looked at", async () => {
    const desktop = new Desktop({ DISPLAY: screen.name, VELLAMOR_DATA_DIR: join(folder, "en-directo") });
    const hasRoom = await desktop.run(async () => {
        const until = async (isSo: () => unknown) => {
            while (!isSo()) await new Promise(requestAnimationFrame);
        };
        const call = async (cmd: string, args: unknown) =>
            JSON.parse((await window.vellamor?.call(JSON.stringify({ cmd, args }))) ?? "").data;
        const open = (address: string) => {
            history.pushState({}, "", address);
            dispatchEvent(new PopStateEvent("popstate", { state: {} }));
        };
        const picture = () => document.querySelector<HTMLCanvasElement>(".plato-picture");
        await until(() => document.querySelector("#contenido h1"));
        const config = {
            title: "",
            tracks: [{ kind: "CAMERA", device_id: "synthetic:camera" }],
            segment_ms: 1000,
            video_kbps_estimate: 100,
            min_free_disk_mib: 1,
        };
        const { session } = await call("capture.preflight", { config });
        // The engine has six connections to one server.
        for (let visit = 0; visit < 8; visit++) {
            open(`/plato?sesion=${session.id}`);
            await until(() => picture()?.height === 360);
            open("/ideas");
            await until(() => !picture());
        }
        const { local_base_url: server } = await call("app.bootstrap", {});
        return (await fetch(`${server}/health`)).ok;
    });
    expect(hasRoom).toBe(true);
    expect(await desktop.close()).toBe(0);
});

test("plays an edited piece again from its end, and its pictures without interruption", async () => {
    const backend = await Backend.start({ dataDir: join(folder, "pieza") });
    const { id } = await backend.call("media.dev_fixture_session", { seconds: 8, with_screen: true });
    await backend.call("media.build_derivatives", { session_id: id });
    await expect
        .poll(async () => (await backend.call("media.session_overview", { session_id: id })).derivatives, {
            timeout: 40_000,
        })
        .toBeTruthy();
    const { piece } = await backend.call("media.edl_create", {
        session_id: id,
        range: { start_ns: 0, end_ns: 8e9 },
        cuts: [],
        aspect: "HORIZONTAL16X9",
        title: "Hasta el final",
    });
    await backend.stop();

    const desktop = new Desktop({ DISPLAY: screen.name, VELLAMOR_DATA_DIR: backend.dataDir });
    await desktop.run(async (piece) => {
        while (!document.querySelector("#contenido h1")) await new Promise(requestAnimationFrame);
        // What plays stands nowhere in the page.
        const { play } = HTMLMediaElement.prototype;
        const films = new Set<HTMLMediaElement>();
        HTMLMediaElement.prototype.play = function () {
            films.add(this);
            return play.call(this);
        };
        Object.assign(window, { films });
        history.pushState({}, "", `/montaje?pieza=${piece}`);
        dispatchEvent(new PopStateEvent("popstate", { state: {} }));
        while (!document.querySelector("[aria-label='Vista previa']"))
            await new Promise(requestAnimationFrame);
    }, piece.id);
    const waitFor = (time: string) =>
        desktop.run(async (time) => {
            while (!document.querySelector(".picture__time")?.textContent?.startsWith(time))
                await new Promise(requestAnimationFrame);
        }, time);
    await desktop.press("End");
    await waitFor("00:08");
    await desktop.press("space");
    await waitFor("00:01");
    const interruptions = await desktop.run(async () => {
        const { films } = window as unknown as { films: Set<HTMLMediaElement> };
        let count = 0;
        // This window stops for a moment what changes its speed, and so it would come later and later.
        for (const film of films) film.addEventListener("ratechange", () => ++count);
        await new Promise((resume) => setTimeout(resume, 2000));
        return films.size < 2 ? null : count;
    });
    expect(interruptions).toBe(0);
    expect(await desktop.close()).toBe(0);
});

async function openKitWithFilm() {
    const backend = await Backend.start();
    const film = join(backend.dataDir, "película.mp4");
    const picture = ["-f", "lavfi", "-i", "testsrc2=s=320x180:r=30:d=4"];
    spawnSync("ffmpeg", [...picture, "-c:v", "libx264", "-pix_fmt", "yuv420p", film]);
    const address = backend.page(`/kit?archivo=${encodeURIComponent(film)}`);
    return { backend, page: new Desktop({ DISPLAY: screen.name }, [bareWindow, address]) };
}

test("the kit works in the engine that users have", async () => {
    const { backend, page } = await openKitWithFilm();
    const work = await page.run(async () => {
        const until = async <Found>(find: () => Found | null | undefined | false) => {
            for (;;) {
                const found = find();
                if (found) return found;
                await new Promise(requestAnimationFrame);
            }
        };
        const named = (name: string) => document.querySelector<HTMLElement>(`[aria-label='${name}']`);
        const open = async (tab: string) =>
            (
                await until(() =>
                    [...document.querySelectorAll<HTMLElement>("[role=tab]")].find(
                        (it) => it.textContent === tab,
                    ),
                )
            ).click();
        await open("Trabajo");
        (await until(() => named("Más acciones"))).click();
        const menu = await until(() => document.querySelector("[role=menu]:popover-open"));
        await until(() => menu.contains(document.activeElement));

        await open("Sonido e imagen");
        const player = await until(() => named("Vídeo de prueba"));
        const video = await until(() => player.querySelector("video"));
        // It can be pressed a moment after the film is there.
        const next = await until(() =>
            player.querySelector<HTMLElement>("[aria-label='Fotograma siguiente']:enabled"),
        );
        const frames: number[] = [];
        for (let step = 0; step < 3; step++) {
            const before = video.currentTime;
            next.click();
            await until(() => video.currentTime !== before && !video.seeking);
            frames.push(Math.floor(video.currentTime * 30));
        }
        return frames;
    });
    expect(work).toEqual([1, 2, 3]);
    await page.close();
    await backend.stop();
});

test("films that are left give their threads back", async () => {
    const { backend, page } = await openKitWithFilm();
    await page.run(async () => {
        const until = async (isSo: () => unknown) => {
            while (!isSo()) await new Promise(requestAnimationFrame);
        };
        const open = async (name: string) => {
            const find = () =>
                [...document.querySelectorAll("[role=tab]")].find((it) => it.textContent === name);
            await until(find);
            (find() as HTMLElement).click();
        };
        const player = () => document.querySelector<HTMLVideoElement>(".vm-player video");
        for (let film = 0; film < 15; film++) {
            await open("Sonido e imagen");
            await until(() => (player()?.readyState ?? 0) >= 3);
            await open("Trabajo");
            await until(() => !player());
        }
    });
    await expect.poll(() => page.pageThreads(), { timeout: 10_000 }).toBeLessThan(50);
    await page.close();
    await backend.stop();
});

test("what moves with a film and with a sound leaves no memory behind", async () => {
    const backend = await Backend.start();
    const page = new Desktop({ DISPLAY: screen.name }, [bareWindow, backend.page("/kit")]);
    const move = () =>
        page.run(async () => {
            const find = () => document.querySelectorAll<HTMLElement>(".vm-scrubber, .vm-level");
            while (!find().length) {
                const tabs = [...document.querySelectorAll<HTMLElement>("[role=tab]")];
                tabs.find(({ textContent }) => textContent === "Sonido e imagen")?.click();
                await new Promise(requestAnimationFrame);
            }
            const parts = [...find()].flatMap((part) => [part, ...part.querySelectorAll<HTMLElement>("*")]);
            const moving = parts.flatMap(({ style }) =>
                [...style].filter((name) => name.startsWith("--")).map((name) => ({ style, name })),
            );
            for (let time = 0; time < 3000; time++) {
                for (const { style, name } of moving) style.setProperty(name, String(time / 3000));
                document.body.getBoundingClientRect();
                // What moved in between goes with the next picture.
                if (time % 30 === 0) await new Promise(requestAnimationFrame);
            }
        });
    await move();
    const before = page.pageMemory();
    await move();
    expect(page.pageMemory() - before).toBeLessThan(50e6);
    await page.close();
    await backend.stop();
});

test("whoever goes back through a form sees what each field is called", async () => {
    const backend = await Backend.start();
    const page = new Desktop({ DISPLAY: screen.name }, [bareWindow, backend.page("/perfil")]);
    await page.run(async () => {
        const second = () => document.querySelectorAll<HTMLInputElement>(".perfil-scrolled input")[1];
        while (!second()) await new Promise(requestAnimationFrame);
        second().focus();
        // The first one is only half in sight.
        const area = document.querySelector(".perfil-scrolled") as HTMLElement;
        const [first] = area.querySelectorAll("input");
        area.scrollTop += first.getBoundingClientRect().top + 5 - area.getBoundingClientRect().top;
    });
    await page.press("Shift+ISO_Left_Tab");
    const { name, room } = await page.run(() => {
        const label = (document.activeElement as HTMLInputElement).labels?.[0];
        const top = document.querySelector(".perfil-scrolled")?.getBoundingClientRect().top ?? 0;
        return { name: label?.textContent, room: (label?.getBoundingClientRect().top ?? 0) - top };
    });
    expect(name).toBe("Nombre y apellidos");
    expect(room).toBeGreaterThanOrEqual(0);
    await page.close();
    await backend.stop();
});

// With the cursor in it.
async function openEmptySheet() {
    const backend = await Backend.start();
    const script = storeScript(backend.dataDir, "Pegado", [[""]]);
    const page = new Desktop({ DISPLAY: screen.name }, [
        bareWindow,
        backend.page(`/escritorio?guion=${script.id}`),
    ]);
    await page.run(async () => {
        while (!document.activeElement?.matches(".sheet")) await new Promise(requestAnimationFrame);
    });
    return { backend, page };
}

test("what Word and a page say is pasted as it reads there, and who types on after Tab goes nowhere", async () => {
    const { backend, page } = await openEmptySheet();
    const blanks = "&nbsp;&nbsp;&nbsp;&nbsp; ";
    await page.copy(
        `<p class=MsoNormal>Tome <s><del>30 mg</del></s><u><ins>3&nbsp;mg</ins></u> de&nbsp;<b>sal</b>&nbsp;al día<span
        class=MsoCommentReference><a class=msocomanchor>[A1]</a></span>.</p><p class=MsoListParagraph><span>·<span
        style='font:7pt "Times New Roman"'>${blanks}</span></span>Beba <span style="text-decoration:line-through">vino
        </span>agua</p><div class=msocomtxt><p>Revisar</p></div>`,
        "text/html",
    );
    await page.press("Control+a Control+v");
    const written = () =>
        page.run(() => [...document.querySelectorAll(".sheet p")].map(({ textContent }) => textContent));
    await expect.poll(written).toEqual(["Tome 3 mg de sal al día.", "Beba agua"]);
    // "G" and "A" would lead to the archive, and a blank would press what has the focus.
    await page.press("Tab p a g a space a");
    expect(await page.run(() => location.pathname)).toBe("/escritorio");
    // After a click elsewhere, the text that is still selected stays as it is.
    const placeOf = (selector: string) =>
        page.run((selector) => {
            const box = document.querySelector(selector)?.getBoundingClientRect();
            return box ? [box.left + 20, box.top + 10] : [0, 0];
        }, selector);
    const click = async (selector: string) => {
        const [x, y] = await placeOf(selector);
        await page.click(x, y);
    };
    await click(".sheet p");
    await page.press("Control+a");
    await click("[role=tab][aria-selected=true]");
    await page.press("x BackSpace");
    await new Promise((resume) => setTimeout(resume, 500));
    expect(await written()).toEqual(["Tome 3 mg de sal al día.", "Beba agua"]);
    await page.copy("<p>Con 10<sup>9</sup>/l, <del>30 mg</del><ins>3 mg</ins></p>", "text/html");
    await page.run(() => document.querySelector("textarea")?.focus());
    await page.press("Control+a Control+v");
    const noted = () => page.run(() => document.querySelector("textarea")?.value);
    await expect.poll(noted).toBe("Con 10⁹/l, 3 mg");
    await page.close();
    await backend.stop();
});

test("letters of a font of signs and lines that were meant are pasted as they show", async () => {
    const { backend, page } = await openEmptySheet();
    await page.copy(
        `<p>Dosis: 62,5 <span style='font-family:Symbol;mso-ascii-font-family:Calibri;mso-char-type:symbol;
        mso-symbol-font-family:Symbol'>m</span>g si <font face="Symbol">³</font> 65 años</p><pre>5 mg
10 mg</pre>`,
        "text/html",
    );
    await page.press("Control+a Control+v");
    const written = () => page.run(() => [...document.querySelectorAll(".sheet p")].map((p) => p.innerHTML));
    await expect
        .poll(async () => (await written()).join("|"))
        .toMatch(/62,5 µg si ≥ 65 años.*5 mg.*<br>.*10 mg/);
    await page.close();
    await backend.stop();
});

test("who is named in a text for an AI is shown before it leaves, and can be hidden", async () => {
    const backend = await Backend.start({ environment: { VELLAMOR_EGRESS_ALLOW_LOOPBACK: "1" } });
    const [{ config, task_models }] = await backend.call("ai.providers");
    await backend.call("ai.provider_save", { ...config, task_models, base_url: "http://127.0.0.1:9" });
    await backend.call("ai.key_set", { provider_id: config.id, key: "clave-de-prueba" });
    const { id } = storeScript(backend.dataDir, "Sal", [["Mi vecina Carmen Ortega dejó la sal."]]);
    const page = new Desktop({ DISPLAY: screen.name }, [bareWindow, backend.page(`/escritorio?guion=${id}`)]);
    const click = (name: string) =>
        page.run(async (name) => {
            for (;;) {
                const found = [...document.querySelectorAll<HTMLButtonElement>("button")];
                const button = found.find((one) => one.textContent === name && !one.disabled);
                if (button) return button.click();
                await new Promise(requestAnimationFrame);
            }
        }, name);
    const sent = () => page.run(() => document.querySelector("dialog .ai-payload")?.textContent);
    await click("Preguntas");
    await click("Más con IA");
    await expect
        .poll(() => page.run(() => document.querySelector("dialog mark")?.textContent))
        .toBe("Carmen Ortega");
    await click("Ocultar datos personales");
    await expect.poll(sent).toContain("Mi vecina [NOMBRE] dejó la sal.");
    await page.close();
    await backend.stop();
});

test("a field undoes its own letters, and Escape closes what was opened last", async () => {
    const backend = await Backend.start();
    const page = new Desktop({ DISPLAY: screen.name }, [bareWindow, backend.page("/kit#valores")]);
    const focused = () =>
        page.run(async () => {
            await new Promise((goOn) => setTimeout(goOn, 300));
            const element = document.activeElement as HTMLInputElement;
            return [element.labels?.[0]?.textContent ?? element.ariaLabel, element.value];
        });
    await page.run(async () => {
        const find = (name: string) =>
            [...document.querySelectorAll<HTMLElement>("button")].find((it) => it.textContent === name);
        while (!find("Valores")) await new Promise(requestAnimationFrame);
        find("Valores")?.click();
        while (!find("Nuevo proyecto")) await new Promise(requestAnimationFrame);
        find("Nuevo proyecto")?.click();
    });
    await page.press("s dead_acute a l space u n o Control+z");
    expect(await focused()).toEqual(["Nombre", "sál"]);
    await page.press("Control+z");
    expect(await focused()).toEqual(["Nombre", ""]);
    await page.press("Control+y Tab Tab Tab Return");
    expect((await focused())[0]).toMatch(/^\d+ \p{L}+ \d+$/u);
    await page.press("Escape");
    expect((await focused())[0]).toContain("Elegir en el calendario");
    await page.press("Escape");
    await expect.poll(() => page.run(() => document.querySelectorAll("dialog[open]").length)).toBe(0);
    await page.close();
    await backend.stop();
});

test("accents are written as they are typed", async () => {
    const backend = await Backend.start();
    const script = storeScript(backend.dataDir, "Acentos", [[""]]);
    const address = backend.page(`/escritorio?guion=${script.id}`);
    const page = new Desktop({ DISPLAY: screen.name }, [bareWindow, address]);
    await page.run(async () => {
        while (!document.activeElement?.matches(".sheet")) await new Promise(requestAnimationFrame);
    });
    // Each one at the end of a word, within it and as the first of an empty line, and then Backspace and Enter.
    const accent = "dead_acute";
    await page.press(
        `e s t ${accent} a BackSpace ${accent} a Return ${accent} A BackSpace ${accent} A f r i c a`,
    );
    await page.press(
        `Return p i n g dead_diaeresis u BackSpace dead_diaeresis u i n o Return ${accent} e Return`,
    );
    const written = () =>
        page.run(() => [...document.querySelectorAll(".sheet p")].map((p) => p.textContent));
    // A busy machine takes its time for each key.
    const expected = ["está", "África", "pingüino", "é", ""];
    await expect.poll(written, { timeout: 45_000 }).toEqual(expected);
    await expect
        .poll(async () => {
            const { scenes } = await backend.call("store.script", { id: script.id });
            return scenes[0].blocks.map(({ text }) => text);
        })
        .toEqual(expected);
    await page.close();
    await backend.stop();
});

test("keeps the page to itself", async () => {
    // Hears of whatever the page asks of other machines, and of this one if it is asked for that too.
    let calls = 0;
    const proxy = createServer((socket) => {
        calls++;
        socket.destroy();
    }).listen(0, "127.0.0.1");
    await once(proxy, "listening");
    const address = `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`;
    const desktop = new Desktop({
        DISPLAY: screen.name,
        VELLAMOR_DATA_DIR: join(folder, "otros"),
        http_proxy: address,
        https_proxy: address,
        no_proxy: "",
    });
    const found = await desktop.run(async () => {
        const request = '{"cmd":"app.bootstrap"}';
        const { data } = JSON.parse((await window.vellamor?.call(request)) ?? "");
        const answers = (address: string) =>
            fetch(address).then(
                (response) => response.ok,
                () => false,
            );
        const script = document.createElement("script");
        script.text = "window.name = 'ajeno'";
        document.head.append(script);
        location.href = "file:///etc/hostname";
        const link = document.createElement("a");
        link.href = "https://example.org/";
        link.click();
        // There is no other window in which it could open.
        const pause = () => new Promise((goOn) => setTimeout(goOn, 20));
        const ideas = () => document.querySelector("nav a[href='/ideas']");
        while (!ideas()) await pause();
        ideas()?.dispatchEvent(new MouseEvent("click", { ctrlKey: true, bubbles: true, cancelable: true }));
        while (location.pathname !== "/ideas") await pause();
        return {
            localServer: await answers(`${data.local_base_url}/health`),
            otherServer: await answers(`${data.local_base_url.replace("127.0.0.1", "localhost")}/health`),
            otherScript: window.name === "ajeno",
            isFrozen: Object.isFrozen(Object.prototype),
            origin: location.origin,
        };
    });
    expect(found).toEqual({
        localServer: true,
        otherServer: false,
        otherScript: false,
        isFrozen: true,
        origin: "vellamor://localhost",
    });
    expect(await desktop.close()).toBe(0);
    expect(calls).toBe(0);
    proxy.close();
});

test("closes no page with unsaved changes unasked, and lets it save the rest", async () => {
    const dataDir = join(folder, "guardado");
    const desktop = new Desktop({ DISPLAY: screen.name, VELLAMOR_DATA_DIR: dataDir });
    await desktop.run(async () => {
        while (!document.querySelector("#contenido h1")) await new Promise(requestAnimationFrame);
        const object = (event: Event) => (event as CustomEvent<string[]>).detail.push("¿Cerrar sin guardar?");
        window.addEventListener("vellamor://leaving", object, { once: true });
    });
    await desktop.closeAndStay();
    await desktop.run(() => {
        const save = (value: number) =>
            window.vellamor?.call(JSON.stringify({ cmd: "settings.set", args: { key: "ui.prueba", value } }));
        window.addEventListener("pagehide", async () => {
            await save(1);
            await save(2);
        });
    });
    expect(await desktop.close()).toBe(0);

    const backend = await Backend.start({ dataDir });
    expect(await backend.call("settings.get", { key: "ui.prueba" })).toBe(2);
    await backend.stop();
});

test("asks before it closes over a form, wherever the user is by then", async () => {
    const desktop = new Desktop({ DISPLAY: screen.name, VELLAMOR_DATA_DIR: join(folder, "formulario") });
    const open = (address: string, wanted: string) =>
        desktop.run(
            async ([address, wanted]) => {
                const until = async (selector: string) => {
                    for (;;) {
                        const found = document.querySelector<HTMLElement>(selector);
                        if (found) return found;
                        await new Promise(requestAnimationFrame);
                    }
                };
                await until("#contenido h1");
                history.pushState(null, "", address);
                dispatchEvent(new PopStateEvent("popstate"));
                (await until(wanted)).focus();
            },
            [address, wanted] as const,
        );
    await open("/perfil?seccion=voz", ".vm-tags input");
    await desktop.press("h o l a");
    // Even what was not added to its list yet.
    await desktop.closeAndStay();
    await open("/ajustes", ".ajustes a");
    await desktop.closeAndStay();
    await open("/perfil", ".perfil input");
    await desktop.run(() => {
        for (const button of document.querySelectorAll("button"))
            if (button.textContent === "Descartar") button.click();
    });
    expect(await desktop.close()).toBe(0);
});

test("stores the last letters too when it is closed at once", async () => {
    let backend = await Backend.start({ dataDir: join(folder, "prisa") });
    const { dataDir } = backend;
    const { id } = storeScript(dataDir, "Con prisa", [[""]]);
    await backend.stop();
    const desktop = new Desktop({ DISPLAY: screen.name, VELLAMOR_DATA_DIR: dataDir });
    await desktop.run(async (id) => {
        while (!document.querySelector("#contenido h1")) await new Promise(requestAnimationFrame);
        history.pushState({}, "", `/escritorio?guion=${id}`);
        dispatchEvent(new PopStateEvent("popstate", { state: {} }));
        while (!document.activeElement?.matches(".sheet")) await new Promise(requestAnimationFrame);
    }, id);
    await desktop.press("c o n space p r i s a");
    expect(await desktop.close()).toBe(0);
    backend = await Backend.start({ dataDir });
    expect((await backend.call("store.script", { id })).scenes[0].blocks[0].text).toBe("con prisa");
    await backend.stop();
});

test("what is typed after a click in another field stands there, however busy the page is", async () => {
    const desktop = new Desktop({ DISPLAY: screen.name, VELLAMOR_DATA_DIR: join(folder, "campo") });
    const places = await desktop.run(async () => {
        while (!document.querySelector("#contenido h1")) await new Promise(requestAnimationFrame);
        window.addEventListener("mousedown", () => {
            const end = Date.now() + 300;
            while (Date.now() < end);
        });
        return ["0", "50px"].map((top) => {
            const field = document.body.appendChild(document.createElement("input"));
            Object.assign(field.style, { position: "fixed", zIndex: 99, left: 0, top });
            return field.getBoundingClientRect().top + 10;
        });
    });
    for (const place of places) await desktop.click(20, place);
    await desktop.press("1 2 3");
    const texts = () =>
        desktop.run(() =>
            [...document.querySelectorAll<HTMLInputElement>("body > input")].map(({ value }) => value),
        );
    await expect.poll(texts).toEqual(["", "123"]);
    expect(await desktop.close()).toBe(0);
});

test("a page that is busy gets the letters before the double click that came after them", async () => {
    const desktop = new Desktop({ DISPLAY: screen.name, VELLAMOR_DATA_DIR: join(folder, "orden") });
    await desktop.run(async () => {
        while (!document.querySelector("#contenido h1")) await new Promise(requestAnimationFrame);
        const { dataset } = document.documentElement;
        dataset.heard = "";
        for (const type of ["keydown", "mousedown"])
            window.addEventListener(type, (event) => {
                dataset.heard +=
                    event instanceof KeyboardEvent ? event.key : ` clic ${(event as UIEvent).detail}`;
            });
        setTimeout(() => {
            const end = Date.now() + 1_000;
            while (Date.now() < end);
        });
    });
    await desktop.press("1 2 3 4");
    await desktop.doubleClick();
    await expect
        .poll(() => desktop.run(() => document.documentElement.dataset.heard))
        .toBe("1234 clic 1 clic 2");
    // An accent that waits for its letter doesn't hold up the click.
    await desktop.run(() => {
        const bridge = (window as unknown as { vellamor: { typed: () => Promise<void> } }).vellamor;
        const { typed } = bridge;
        document.body.appendChild(document.createElement("input")).focus();
        bridge.typed = async () => {
            await typed();
            document.documentElement.dataset.typed = "todo";
        };
    });
    await desktop.press("dead_acute");
    await desktop.doubleClick();
    await expect.poll(() => desktop.run(() => document.documentElement.dataset.typed)).toBe("todo");
    expect(await desktop.close()).toBe(0);
});

test("Ctrl and + enlarge the window, which stays so and then shows no more than the icons of its sections", async () => {
    const environment = { DISPLAY: screen.name, VELLAMOR_DATA_DIR: join(folder, "grande") };
    let desktop = new Desktop(environment);
    const widths = () =>
        desktop.run(async () => {
            while (!document.querySelector("#contenido h1")) await new Promise(requestAnimationFrame);
            return [window.innerWidth, document.querySelector(".shell-nav")?.clientWidth ?? 0];
        });
    const [usual] = await widths();
    await desktop.run(() => {
        const keys = { key: "+", ctrlKey: true, bubbles: true, cancelable: true };
        for (let times = 0; times < 3; times++)
            document.body.dispatchEvent(new KeyboardEvent("keydown", keys));
    });
    await expect.poll(widths).toEqual([Math.round(usual / 1.5), expect.closeTo(56, -1)]);
    expect(await desktop.close()).toBe(0);
    desktop = new Desktop(environment);
    await expect.poll(async () => (await widths())[0]).toBe(Math.round(usual / 1.5));
    expect(await desktop.close()).toBe(0);
});

test("a second start shows the window of the first", async () => {
    const dataDir = join(folder, "dos-veces");
    const environment = { DISPLAY: screen.name, VELLAMOR_DATA_DIR: dataDir };
    const desktop = new Desktop(environment);
    await desktop.run(() => null);
    const second = () =>
        spawnSync(program, { env: { ...process.env, ...desktopEnvironment, ...environment } });
    expect(second().status).toBe(0);
    expect(await desktop.close()).toBe(0);
});

test("says why it can't start", async () => {
    const file = join(folder, "archivo");
    writeFileSync(file, "");
    const damaged = join(folder, "dañada");
    mkdirSync(damaged);
    writeFileSync(join(damaged, "vellamor.sqlite"), "not a database, however long it may be ".repeat(100));
    const other = await Backend.start();
    const cases = {
        "no screen": { DISPLAY: "", VELLAMOR_DATA_DIR: join(folder, "sin-pantalla") },
        "no folder": { DISPLAY: screen.name, VELLAMOR_DATA_DIR: file },
        "a damaged database": { DISPLAY: screen.name, VELLAMOR_DATA_DIR: damaged },
        "a folder that the development server uses": {
            DISPLAY: screen.name,
            VELLAMOR_DATA_DIR: other.dataDir,
        },
    };
    for (const [name, environment] of Object.entries(cases))
        expect(
            // The driver closes the dialog that tells the user.
            spawnSync(program, {
                encoding: "utf8",
                input: "cancel \n",
                env: { ...desktopEnvironment, ...driverEnvironment, ...environment },
            }),
            name,
        ).toMatchObject({
            status: 1,
            // The desktop's libraries may have something to say too.
            stderr: expect.stringMatching(/^Internal: Vellamor no ha podido arrancar\.$/m),
            stdout: expect.stringMatching(name === "no screen" ? /no hay pantalla/ : /driver: cancelled/),
        });
    await other.stop();
});

test("checks the tools of an installation", () => {
    const tool = (name: string, output: string) => {
        const path = join(folder, name);
        writeFileSync(path, `#!/bin/sh\necho "${output}"\n`);
        chmodSync(path, 0o755);
        return path;
    };
    const encoder = " V....D libx264              libx264 H.264";
    const check = (ffmpegOutput: string, ...rest: string[]) =>
        spawnSync(program, ["--otro", "--comprobar-instalacion", ...rest], {
            encoding: "utf8",
            env: {
                PATH: "",
                VELLAMOR_FFMPEG: tool("ffmpeg", ffmpegOutput),
                VELLAMOR_FFPROBE: tool("ffprobe", "ffprobe 5"),
                VELLAMOR_VELLAMOR_ASR: tool("vellamor-asr", "vellamor-asr 1"),
                XDG_SESSION_TYPE: "wayland",
                VELLAMOR_VELLAMOR_SCREEN: tool(
                    "vellamor-screen",
                    String.raw`{\"has_reader\": false, \"kinds\": [\"SCREEN\"]}`,
                ),
            },
        });

    const complete = check(encoder);
    expect(complete.status).toBe(0);
    expect(JSON.parse(complete.stdout)).toMatchObject({
        ok: true,
        ffmpeg: { bundled: false, libx264: true },
        ffprobe: { path: join(folder, "ffprobe"), version: "ffprobe 5" },
        screen: { way: null, missing: ["gstreamer1.0-pipewire"] },
        tesseract: { path: null, version: null, optional: true },
    });

    const report = join(folder, "informe.json");
    expect(check(" V....D h264_vaapi           H.264/AVC (VAAPI)", report).status).toBe(1);
    expect(JSON.parse(readFileSync(report, "utf8"))).toMatchObject({ ok: false, ffmpeg: { libx264: false } });

    const unwritable = join(folder, "no", "informe.json");
    const failed = check(encoder, unwritable);
    expect(failed.status).toBe(2);
    expect(failed.stderr).toBe(`No se ha podido escribir ${unwritable}: No such file or directory\n`);
});
