import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { createInterface } from "node:readline";
import type { AppEvent, Methods } from "../ui/src/api/contracts";

type MethodName = keyof Methods;

const token = "prueba";

// The development server on a data folder of its own, which goes with it unless one was given.
export class Backend {
    private constructor(
        private readonly process: ReturnType<typeof spawn>,
        readonly url: string,
        readonly dataDir: string,
        private readonly ownsDataDir: boolean,
    ) {}

    static async start(options: { dataDir?: string; environment?: Record<string, string> } = {}) {
        const dataDir = options.dataDir ?? mkdtempSync(join(tmpdir(), "vellamor-test-"));
        const program = resolve(import.meta.dirname, "../build/test/vellamor-dev");
        const child = spawn(program, {
            env: {
                ...process.env,
                VELLAMOR_DATA_DIR: dataDir,
                VELLAMOR_DEV_TOKEN: token,
                // What runs in the background would never end beside many other tests.
                VELLAMOR_EQUAL_PRIORITY: "1",
                ...options.environment,
            },
            stdio: ["ignore", "pipe", "inherit"],
        });
        process.once("exit", () => child.kill());
        const [address] = await Promise.race([
            once(createInterface(child.stdout), "line"),
            once(child, "exit").then(([code]) => {
                throw new Error(`vellamor-dev ended with ${code} before it was ready`);
            }),
        ]);
        return new Backend(child, new URL("/", address).href, dataDir, !options.dataDir);
    }

    // The exit code.
    async stop(signal: NodeJS.Signals = "SIGTERM") {
        const ended = once(this.process, "exit");
        this.process.kill(signal);
        const [code] = await ended;
        if (this.ownsDataDir) rmSync(this.dataDir, { recursive: true });
        return code as number | null;
    }

    // The most that the program has held at any moment, in bytes.
    mostMemory() {
        const status = readFileSync(`/proc/${this.process.pid}/status`, "utf8");
        return Number(status.match(/VmHWM:\s+(\d+)/)?.[1]) * 1024;
    }

    // For a browser's first visit.
    page(path: string) {
        const address = new URL(path, this.url);
        address.searchParams.set("token", token);
        return address.href;
    }

    address(route: "rpc" | "media" | "events" | "preview", rest = "") {
        return `${this.url}${route}/${token}${rest}`;
    }

    media(path: string) {
        return this.address("media", `?path=${encodeURIComponent(path)}`);
    }

    // The reply as it stands: {ok: true, data} or {ok: false, error}.
    async request(method: string, args: unknown = null) {
        const response = await fetch(this.address("rpc"), {
            method: "POST",
            headers: { "content-type": "application/json" },
            body: JSON.stringify({ cmd: method, args }),
        });
        return response.json();
    }

    // The result; a failure is thrown as the AppError that it is.
    async call<Name extends MethodName>(method: Name, args?: Methods[Name]["args"]) {
        const reply = await this.request(method, args ?? null);
        if (!reply.ok) throw reply.error;
        return reply.data as Methods[Name]["result"];
    }

    // Events from now on, until `end` is called.
    async events() {
        const abort = new AbortController();
        const response = await fetch(this.address("events"), { signal: abort.signal });
        if (!response.body) throw new Error("no event stream");
        const texts = response.body.pipeThrough(new TextDecoderStream());
        const received: AppEvent[] = [];
        const waiting: (() => void)[] = [];
        const reading = (async () => {
            let rest = "";
            for await (const text of texts) {
                const parts = (rest + text).split("\n\n");
                rest = parts.pop() ?? "";
                for (const part of parts)
                    if (part.startsWith("data: ")) received.push(JSON.parse(part.slice(6)));
                for (const wake of waiting.splice(0)) wake();
            }
        })().catch(() => {});
        return {
            // The first event of the type that nobody has taken yet.
            async next<Type extends AppEvent["type"]>(type: Type) {
                for (;;) {
                    const index = received.findIndex((event) => event.type === type);
                    if (index >= 0) return received.splice(index, 1)[0] as Extract<AppEvent, { type: Type }>;
                    await new Promise<void>((wake) => waiting.push(wake));
                }
            },
            async end() {
                abort.abort();
                await reading;
            },
        };
    }
}
