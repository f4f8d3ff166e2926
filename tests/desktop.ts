import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { createInterface } from "node:readline";
import type { Readable } from "node:stream";

const programs = resolve(import.meta.dirname, "../build/test");
export const program = `${programs}/vellamor`;

export const bareWindow = `${programs}/bare-window`;

// What the desktop's libraries keep until the end is no leak of the program, and the keychain, the settings and the
// screen reader of whoever runs the tests have no part in them.
export const desktopEnvironment = {
    ASAN_OPTIONS: "detect_leaks=0",
    DBUS_SESSION_BUS_ADDRESS: "disabled:",
    GSETTINGS_BACKEND: "memory",
    NO_AT_BRIDGE: "1",
};

// Loads the driver that reaches into the program's window.
export const driverEnvironment = { GTK_MODULES: `${programs}/libwindow-driver.so` };

// A screen that nobody sees. Its name is for the variable DISPLAY.
export async function startScreen() {
    const options = ["-displayfd", "3", "-screen", "0", "1600x1000x24", "-nolisten", "tcp"];
    const server = spawn("Xvfb", options, { stdio: ["ignore", "ignore", "ignore", "pipe"] });
    process.once("exit", () => server.kill());
    const [number] = await once(createInterface(server.stdio[3] as Readable), "line");
    return { name: `:${number}`, stop: () => server.kill() };
}

// The sound system that most desktops have, with a loudspeaker that nobody hears.
export async function startSound() {
    const folder = mkdtempSync(join(tmpdir(), "vellamor-sound-"));
    const server = `${folder}/pulse/native-pipewire-0`;
    const services = `pipewire -c ${resolve(import.meta.dirname, "pipewire.conf")} & wireplumber & wait`;
    const system = spawn("dbus-run-session", ["--", "sh", "-c", services], {
        env: { ...process.env, HOME: folder, XDG_RUNTIME_DIR: folder },
        stdio: "ignore",
        detached: true,
    });
    const end = () => process.kill(-(system.pid ?? 0));
    process.once("exit", end);
    while (!existsSync(server)) await new Promise((resume) => setTimeout(resume, 50));
    return {
        environment: { PULSE_SERVER: `unix:${server}` },
        stop: async () => {
            process.off("exit", end);
            end();
            await once(system, "exit");
            rmSync(folder, { recursive: true, force: true });
        },
    };
}

// The program as users have it, with a driver inside that reaches its window.
export class Desktop {
    private readonly process;
    private readonly ended;
    private readonly output;

    // Or any other program whose window shows a page.
    constructor(environment: Record<string, string>, [path, ...rest]: string[] = [program]) {
        const child = spawn(path, rest, {
            env: {
                ...process.env,
                ...desktopEnvironment,
                ...driverEnvironment,
                ...environment,
            },
            stdio: ["pipe", "pipe", "inherit"],
        });
        process.once("exit", () => child.kill());
        this.process = child;
        this.ended = once(child, "exit");
        this.output = createInterface(child.stdout)[Symbol.asyncIterator]();
    }

    private order(verb: string, text = "") {
        this.process.stdin.write(`${verb} ${Buffer.from(text).toString("base64")}\n`);
    }

    private async answer() {
        for (;;) {
            const { value, done } = await this.output.next();
            if (done) throw new Error("the program has ended");
            if (value.startsWith("driver: ")) return value.slice("driver: ".length);
        }
    }

    // Calls the function in the page, so it can't use anything that stands around it here.
    async run<Result, Input>(work: (input: Input) => Result, input?: Input): Promise<Awaited<Result>> {
        this.order("run", `return JSON.stringify(await (${work})(${JSON.stringify(input)}) ?? null)`);
        const answer = await this.answer();
        if (answer.startsWith("failed: ")) throw new Error(answer);
        return JSON.parse(answer);
    }

    // Real keys, by the names that GDK gives them: "dead_acute a Control+z". The window gets the focus.
    async press(keys: string) {
        this.order("press", keys);
        await this.answer();
    }

    // As another program does.
    async copy(text: string, type: "text/html" | "text/plain;charset=utf-8") {
        this.order("copy", `${type}\n${text}`);
        await this.answer();
    }

    // In the upper left corner.
    async doubleClick() {
        this.order("double-click");
        await this.answer();
    }

    // At this place of the page.
    async click(x: number, y: number) {
        this.order("click", `${x} ${y}`);
        await this.answer();
    }

    // What a screen reader was told since the last time. Waits until there is something.
    async heard() {
        this.order("heard");
        return await this.answer();
    }

    // Answers the file dialog that opens next.
    choose(path: string) {
        this.order("choose", path);
    }

    // Waits for the dialog that opens next, and cancels it.
    async cancelDialog() {
        this.order("cancel");
        await this.answer();
    }

    // Tries to close the window, and then stays because of the question that this raises.
    async closeAndStay() {
        this.order("close");
        await this.cancelDialog();
    }

    // What the process that shows the page holds, in bytes.
    pageMemory() {
        return Number(this.pageState("RssAnon")) * 1024;
    }

    pageThreads() {
        return Number(this.pageState("Threads"));
    }

    private pageState(name: string) {
        const { pid } = this.process;
        const children = readFileSync(`/proc/${pid}/task/${pid}/children`, "utf8").trim().split(" ");
        const states = children.map((child) => readFileSync(`/proc/${child}/status`, "utf8"));
        const page = states.find((state) => state.startsWith("Name:\tWebKitWebProc"));
        return page?.match(new RegExp(`^${name}:\\s+(\\d+)`, "m"))?.[1];
    }

    // Whatever it still has to save or to ask.
    stop() {
        this.process.kill("SIGKILL");
    }

    // The exit code, once the program has closed its window and ended.
    async close() {
        this.order("close");
        const [code] = await this.ended;
        return code as number | null;
    }
}
