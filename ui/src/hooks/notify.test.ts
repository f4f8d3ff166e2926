import { beforeEach, expect, test, vi } from "vitest";
import type { ErrorCode } from "../api/contracts";
import { RpcError } from "../api/rpc";
import { notify, useNotices } from "./notify";

const shown = () => useNotices.getState().items.map(({ tone, title }) => `${tone}: ${title}`);

beforeEach(() => {
    vi.useFakeTimers();
    useNotices.setState({ items: [] });
});

test("a block notice stays, the others leave by themselves, warnings last", () => {
    notify.block("Detenido");
    notify.warn("Atención");
    notify.ok("Hecho");
    vi.advanceTimersByTime(5_000);
    expect(shown()).toEqual(["block: Detenido", "warn: Atención"]);
    vi.advanceTimersByTime(4_000);
    expect(shown()).toEqual(["block: Detenido"]);
});

test("shows the four newest", () => {
    notify.block("0");
    for (const title of "1234") notify.info(title);
    expect(shown()).toEqual(["info: 1", "info: 2", "info: 3", "info: 4"]);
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
