import { execFileSync, spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";

const program = resolve(import.meta.dirname, "../build/test/vellamor-asr");
const folder = mkdtempSync(join(tmpdir(), "vellamor-asr-"));
const file = (name: string) => join(folder, name);
const [speech, voice, sound] = ["speech.bin", "voice.bin", "sound.wav"].map(file);

beforeAll(() => {
    const writer = join(import.meta.dirname, "speech_models.mjs");
    execFileSync("node", [writer, "speech", speech]);
    execFileSync("node", [writer, "voice", voice]);
    // A tone in the second second of 31.5, behind a header longer than the plainest one.
    const tone = "aevalsrc='if(between(t,1,2),sin(2000*t)/2,0)':s=16000:d=31.5";
    execFileSync("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", tone, sound]);
});
afterAll(() => rmSync(folder, { recursive: true }));

function run(args: string[], { input = "", env = process.env } = {}) {
    const { status, stdout, stderr } = spawnSync(program, args, { input, env, encoding: "utf8" });
    return { status, stderr, lines: stdout.split("\n").slice(0, -1) };
}

const messages = (lines: string[]) => lines.map((line) => JSON.parse(line));

const sentence = (start: number) => ({
    t0_ms: start,
    t1_ms: start + 2000,
    text: "Hola, señora.",
    no_speech_prob: expect.closeTo(0, 3),
    words: [
        { text: "Hola,", t0_ms: start, t1_ms: expect.any(Number), p: expect.closeTo(0.95) },
        {
            text: "señora.",
            t0_ms: expect.any(Number),
            t1_ms: expect.closeTo(start + 2000, -2),
            p: expect.closeTo(0.95),
        },
    ],
});

test("tells its version", () => {
    const { status, lines } = run(["--version", "--model", "x"]);
    expect(lines).toEqual([
        expect.stringMatching(/^vellamor-asr 1\.0\.0 \(protocolo 1, whisper\.cpp \d+\.\d+\.\d+\)$/),
    ]);
    expect(status).toBe(0);
});

test("turns sound into timed words", () => {
    const { status, lines, stderr } = run([
        "transcribe",
        "--model",
        speech,
        "--wav",
        sound,
        "--language",
        "auto",
    ]);
    expect(stderr).toBe("");
    const result = messages(lines);
    expect(result).toEqual([
        { type: "progress", id: "one-shot", percent: 0 },
        { type: "progress", id: "one-shot", percent: 95 },
        { type: "progress", id: "one-shot", percent: 100 },
        {
            type: "result",
            id: "one-shot",
            language: "es",
            duration_ms: 31500,
            elapsed_ms: expect.any(Number),
            segments: [sentence(0), sentence(30000)],
        },
    ]);
    expect(status).toBe(0);
});

test("finds where somebody speaks", () => {
    const { status, lines } = run(["vad", "--model", voice, "--wav", sound]);
    const [{ regions, ...rest }] = messages(lines);
    expect(rest).toEqual({ type: "vad", id: "vad", duration_ms: 31500 });
    expect(regions).toHaveLength(1);
    expect(Math.abs(regions[0].t0_ms - 1000)).toBeLessThan(100);
    expect(Math.abs(regions[0].t1_ms - 2000)).toBeLessThan(100);
    expect(status).toBe(0);
});

test("hears a sentence with the voice model that people download", () => {
    execFileSync("node", [join(import.meta.dirname, "silero.mjs"), file("silero.bin")]);
    execFileSync("espeak-ng", ["-v", "es", "-w", file("spoken.wav"), "La sal sube la tensión."]);
    const quietAfter = ["-af", "apad=pad_dur=3", "-ar", "16000", file("sentence.wav")];
    execFileSync("ffmpeg", ["-v", "error", "-i", file("spoken.wav"), ...quietAfter]);
    const { lines } = run(["vad", "--model", file("silero.bin"), "--wav", file("sentence.wav")]);
    const [{ regions, duration_ms }] = messages(lines);
    expect(regions).toHaveLength(1);
    expect(regions[0].t1_ms).toBeLessThan(duration_ms - 2500);
});

test("says what is wrong and ends with 1", () => {
    const whole = readFileSync(sound);
    writeFileSync(file("empty.wav"), "");
    writeFileSync(file("silent.wav"), Buffer.concat([whole.subarray(0, 36), Buffer.from("data\0\0\0\0")]));
    writeFileSync(file("headless.wav"), whole.subarray(0, 40));
    const fast = Buffer.from(whole);
    fast.writeUInt32LE(44100, 24);
    writeFileSync(file("fast.wav"), fast);
    writeFileSync(file("latin1.txt"), Buffer.from([0x61, 0xf1]));
    writeFileSync(file("cut.bin"), readFileSync(speech).subarray(0, 5_000_000));
    // The library would take all memory for the first of these, and find speech everywhere with the second.
    writeFileSync(file("stump.bin"), readFileSync(speech).subarray(0, 64_380));
    writeFileSync(file("voice-stump.bin"), readFileSync(voice).subarray(0, 110));
    writeFileSync(file("voice-cut.bin"), readFileSync(voice).subarray(0, -100));
    // Sizes that would end the program by a signal: heads, layers, the length of a text, and channels.
    const damaged = [
        [speech, 16, 0],
        [speech, 20, 1_000_000],
        [speech, 64_380, -5],
        [voice, 42, 100_000_000],
    ] as const;
    const models = damaged.map(([model, place, value], index) => {
        const bytes = readFileSync(model);
        bytes.writeInt32LE(value, place);
        writeFileSync(file(`damaged-${index}.bin`), bytes);
        return file(`damaged-${index}.bin`);
    });

    const one = ["transcribe", "--model", speech];
    const noModel = "no se puede cargar el modelo: Failed to create a new whisper context.";
    const noVoiceModel = "no se puede cargar el modelo de VAD: Whisper returned a null pointer.";
    const cases: [string[], string | RegExp][] = [
        [[], "falta el modo (transcribe | serve | vad | --version)"],
        [["--version", "--nada"], "argumento desconocido: --nada"],
        [["baila"], "falta --model"],
        [["baila", "--model", speech], "modo desconocido: baila"],
        [["--model", "--wav", "transcribe"], "falta --model"],
        [["vad", "--model", voice], "falta --wav"],
        [one, "falta --wav"],
        [["transcribe", "--model", "nada", "--wav"], "falta el valor de --wav"],
        [["transcribe", "--model", "nada", "--wav", sound], noModel],
        [["transcribe", "--model", file("cut.bin"), "--wav", sound], noModel],
        [["transcribe", "--model", file("stump.bin"), "--wav", sound], noModel],
        [["serve", "--model", voice], noModel],
        [
            ["transcribe", "--model", "nada", "--wav", sound, "--prompt-file", "nada"],
            /^no se puede leer el vocabulario: ./,
        ],
        [
            [...one, "--wav", sound, "--prompt-file", file("latin1.txt")],
            "no se puede leer el vocabulario: stream did not contain valid UTF-8",
        ],
        [["vad", "--model", speech, "--wav", sound], noVoiceModel],
        [["vad", "--model", file("voice-stump.bin"), "--wav", sound], noVoiceModel],
        [["vad", "--model", file("voice-cut.bin"), "--wav", sound], noVoiceModel],
        ...models.map((model, index): [string[], string] =>
            index < 3
                ? [["transcribe", "--model", model, "--wav", sound], noModel]
                : [["vad", "--model", model, "--wav", sound], noVoiceModel],
        ),
        [[...one, "--wav", sound, "--language", "es-ES"], "idioma desconocido: es-ES"],
        [
            ["vad", "--model", "nada", "--wav", file("fast.wav")],
            "el audio debe estar a 16 kHz (está a 44100 Hz)",
        ],
        [[...one, "--wav", "nada"], /^no se puede leer el audio: .*No such file/],
        [[...one, "--wav", file("empty.wav")], "no se puede leer el audio: failed to fill whole buffer"],
        [[...one, "--wav", file("headless.wav")], "no se puede leer el audio: WAV sin bloque de datos"],
        [[...one, "--wav", file("silent.wav")], "fallo de inferencia: Input sample buffer was empty."],
    ];
    // The library leaks what it has read of a model that it then refuses.
    const env = { ...process.env, ASAN_OPTIONS: "detect_leaks=0" };
    for (const [args, text] of cases) {
        const { status, lines, stderr } = run(args, { env });
        const message = typeof text === "string" ? text : expect.stringMatching(text);
        expect(messages(lines), args.join(" ")).toEqual([{ type: "error", id: "", message }]);
        expect(stderr).toBe(`vellamor-asr: ${JSON.parse(lines[0]).message}\n`);
        expect(status).toBe(1);
    }
});

test("hears nothing in what is too short for a word", () => {
    // 200 samples, behind the header.
    writeFileSync(file("short.wav"), readFileSync(sound).subarray(0, 78 + 400));
    const transcribed = run([
        "transcribe",
        "--model",
        speech,
        "--wav",
        file("short.wav"),
        "--language",
        " es ",
    ]);
    expect(messages(transcribed.lines)).toMatchObject([{ type: "result", language: "es", segments: [] }]);
    const heard = run(["vad", "--model", voice, "--wav", file("short.wav")]);
    expect(messages(heard.lines)).toEqual([{ type: "vad", id: "vad", duration_ms: 12, regions: [] }]);
});

test("serves requests one after the other until its input ends", () => {
    writeFileSync(file("cut.wav"), readFileSync(sound).subarray(0, 64_078));
    const request = { id: "ñ", wav: file("cut.wav"), language: "", prompt: " Hola,", short_window: true };
    const input = [
        JSON.stringify(request),
        "",
        " \t\r",
        "no",
        JSON.stringify({ id: "b", wav: sound }),
        `${JSON.stringify({ id: "c", wav: "nada", language: "es", more: 1 })}\r`,
        JSON.stringify({ ...request, id: "d", language: "es\0" }),
        JSON.stringify({ id: "", wav: file("cut.wav"), language: "en" }),
    ].join("\n");
    const { status, lines } = run(["serve", "--model", speech, "--threads", "2"], { input });
    const result = (id: string, language: string) => [
        { type: "progress", id, percent: 0 },
        { type: "progress", id, percent: 100 },
        {
            type: "result",
            id,
            language,
            duration_ms: 2000,
            elapsed_ms: expect.any(Number),
            segments: [sentence(0)],
        },
    ];
    const invalid = { type: "error", id: "", message: expect.stringMatching(/^petición no válida: ./) };
    expect(messages(lines)).toEqual([
        { type: "ready", protocol: 1, model_type: "tiny", multilingual: true },
        ...result("ñ", "es"),
        invalid,
        invalid,
        { type: "error", id: "c", message: expect.stringMatching(/^no se puede leer el audio: /) },
        { type: "error", id: "d", message: expect.any(String) },
        ...result("", "en"),
    ]);
    expect(status).toBe(0);
});

test("outlives its reader", async () => {
    const child = spawn(program, ["serve", "--model", speech], { stdio: ["pipe", "pipe", "inherit"] });
    await once(child.stdout, "data");
    child.stdout.destroy();
    child.stdin.end("no\nno\n");
    expect(await once(child, "exit")).toEqual([0, null]);
});
