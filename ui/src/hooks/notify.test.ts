import { beforeEach, expect, test, vi } from "vitest";
import type { ErrorCode } from "../api/contracts";
import { RpcError } from "../api/rpc";
import { dismissNotice, holdNotices, notify, useNotices } from "./notify";

const shown = () => useNotices.getState().items.map(({ tone, title }) => `${tone}: ${title}`);

beforeEach(() => {
    vi.useFakeTimers();
    useNotices.setState({ items: [] });
});

test("what went wrong or offers something stays, the rest leaves by itself", () => {
    notify.block("Detenido");
    notify.warn("Atención");
    notify.ok("Borrada", undefined, { label: "Deshacer", run: () => {} });
    for (const title of "1234") notify.info(title);
    const lasting = ["block: Detenido", "warn: Atención", "ok: Borrada"];
    expect(shown()).toEqual([...lasting, "info: 2", "info: 3", "info: 4"]);
    vi.advanceTimersByTime(5_000);
    expect(shown()).toEqual(lasting);
});

test("what waits for one thing leaves what waits for another", () => {
    const action = { label: "Cancelar", run: () => {} };
    const [end] = [1, 2].map(() => notify.waiting("Esperando", "Se ha pedido.", action));
    vi.advanceTimersByTime(2_000);
    expect(shown()).toEqual(["info: Esperando", "info: Esperando"]);
    end();
    expect(shown()).toEqual(["info: Esperando"]);
});

test("what failed is told once, until it succeeds", () => {
    notify.error(new RpcError({ code: "NETWORK", message: "Sin red" } as never), { about: "prueba" });
    notify.error(new RpcError({ code: "INTERNAL", message: "Clave" } as never), { about: "prueba" });
    notify.error(new RpcError({ code: "INTERNAL", message: "Otra" } as never), { about: "guion" });
    expect(shown()).toEqual(["warn: Clave", "warn: Otra"]);
    notify.over("prueba");
    expect(shown()).toEqual(["warn: Otra"]);
});

test("none goes while somebody reads", () => {
    notify.ok("Hecho");
    holdNotices("breves", true);
    holdNotices("otros", false);
    vi.advanceTimersByTime(60_000);
    expect(shown()).toEqual(["ok: Hecho"]);
    holdNotices("breves", false);
    vi.advanceTimersByTime(5_000);
    expect(shown()).toEqual([]);
});

test("tells failures by what they mean, and says nothing of what the user cancelled", () => {
    const failure = (code: ErrorCode) => new RpcError({ code, message: code, retryable: false });
    notify.error(failure("CANCELLED"));
    notify.error(failure("PRIVACY_BLOCKED"));
    notify.error(failure("IO"));
    notify.error(new Error("algo"));
    notify.error(failure("IO"), { title: "Sin su fuente" });
    expect(shown()).toEqual([
        "block: PRIVACY_BLOCKED",
        "warn: IO",
        "warn: No se ha podido completar la operación",
        "warn: Sin su fuente",
    ]);
});

test("a state is told while it lasts, and its button does what is right by then", () => {
    const done: string[] = [];
    const state = (cuts: number, step = "") => ({
        tone: "warn" as const,
        title: `${cuts} cortes`,
        action: { label: "Quitarlos", run: () => done.push(step) },
    });
    const press = () => useNotices.getState().items[0].action?.run();
    notify.state("pieza", state(2, "antes"));
    notify.state("otra", state(2));
    notify.state("pieza", state(2, "ahora"));
    press();
    expect(done).toEqual(["ahora"]);
    notify.state("pieza", state(3));
    expect(shown()).toEqual(["warn: 2 cortes", "warn: 3 cortes"]);
    notify.state("otra", null);
    notify.state("pieza", undefined);
    expect(shown()).toEqual([]);
});

test("a state that was sent away comes back once it says something else, or was over", () => {
    const say = (title: string) => notify.state("guion", { tone: "info", title });
    const close = () => dismissNotice(useNotices.getState().items[0].id);
    say("uno");
    close();
    say("uno");
    notify.state("guion", undefined);
    say("uno");
    expect(shown()).toEqual([]);
    say("dos");
    expect(shown()).toEqual(["info: dos"]);
    close();
    notify.state("guion", null);
    say("dos");
    expect(shown()).toEqual(["info: dos"]);
});

test("a permission that was given does again what had failed for want of it, and a closed picker doesn't", async () => {
    const done: string[] = [];
    const failure = (chosen: string | null, isPermission: boolean) =>
        Object.assign(new RpcError({ code: "PERMISSION_DENIED", message: "Sin permiso", retryable: false }), {
            remedy: { label: "Elegir la carpeta…", run: async () => chosen, isPermission },
        });
    for (const [chosen, isPermission] of [
        ["/disco", true],
        [null, true],
        ["/disco", false],
    ] as const) {
        notify.error(failure(chosen, isPermission), { again: () => done.push(String(chosen)) });
        await useNotices.getState().items.at(-1)?.action?.run();
        await vi.advanceTimersByTimeAsync(1);
    }
    expect(done).toEqual(["/disco"]);
});
