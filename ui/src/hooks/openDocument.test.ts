import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { RpcError } from "../api/rpc";
import { OpenDocument } from "./openDocument";

type Text = { title: string; body: string; version: number };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const done = (work: Promise<unknown>) => Promise.all([work, vi.runAllTimersAsync()]);

let count = 0;

// A backend that answers when it is told to.
async function open() {
    const backend = {
        stored: { title: "Sal", body: "", version: 1 } as Text,
        delay: 0,
        onLost: async () => {},
    };
    const wait = () => new Promise((resume) => setTimeout(resume, backend.delay));
    const document = new OpenDocument<Text>(`test ${++count}`, {
        load: async () => {
            const answer = backend.stored;
            await wait();
            return answer;
        },
        save: async (text) => {
            await wait();
            if (text.version !== backend.stored.version)
                throw new RpcError({ code: "CONFLICT", message: "Ha cambiado", retryable: false });
            backend.stored = { ...text, version: backend.stored.version + 1 };
            return backend.stored;
        },
        isStored: (reply): reply is Text => reply !== null,
        onLost: () => backend.onLost(),
    });
    await done(document.refresh());
    return { backend, document };
}

test("what is typed fast is one step, and undo leaves what came from elsewhere", async () => {
    const { backend, document } = await open();
    for (const title of ["Sal ", "Sal y", "Sal y tensión"])
        document.change("Escribir", (t) => ({ ...t, title }));
    await done(document.flush());
    expect(backend.stored).toEqual({ title: "Sal y tensión", body: "", version: 2 });
    backend.stored = { ...backend.stored, body: "De otro", version: 3 };
    await done(document.refresh());
    expect(document.value?.body).toBe("De otro");
    expect(document.undoLabel).toBe("Escribir");
    document.undo();
    expect(document.value).toEqual({ title: "Sal", body: "De otro", version: 3 });
    expect(document.undoLabel).toBeNull();
    document.redo();
    expect(document.value?.title).toBe("Sal y tensión");
});

test("a step is taken back and done again by itself, whatever was changed elsewhere since", async () => {
    const { document } = await open();
    const change = (field: "title" | "body", text: string) =>
        document.change("Escribir", (value) => ({ ...value, [field]: text }), field);
    change("body", "Poca sal");
    change("title", "Sal y tensión");
    const inBody = (place?: string) => place === "body";
    document.undo(inBody);
    expect(document.value).toMatchObject({ title: "Sal y tensión", body: "" });
    expect(document.undo(inBody)).toBeNull();
    document.undo();
    document.redo(inBody);
    expect(document.value).toMatchObject({ title: "Sal", body: "Poca sal" });
});

test("an answer from before a save brings no old text back", async () => {
    const { backend, document } = await open();
    backend.delay = 100;
    const refreshing = document.refresh();
    await vi.advanceTimersByTimeAsync(50);
    document.change("Escribir", (text) => ({ ...text, title: "Nuevo" }));
    const saving = document.flush();
    await done(Promise.all([refreshing, saving]));
    expect(document.value).toEqual({ title: "Nuevo", body: "", version: 2 });
    expect(backend.stored.title).toBe("Nuevo");
});

test("what is being typed while a save runs stays, and is saved next", async () => {
    const { backend, document } = await open();
    backend.delay = 100;
    document.change("Escribir", (text) => ({ ...text, title: "Uno" }));
    const saving = document.flush();
    await vi.advanceTimersByTimeAsync(50);
    document.change("Escribir", (text) => ({ ...text, title: "Uno y dos" }));
    await done(saving);
    expect(document.value?.title).toBe("Uno y dos");
    expect(backend.stored.title).toBe("Uno y dos");
});

test("who saves second takes in what the first has changed", async () => {
    const { backend, document } = await open();
    backend.stored = { title: "Sal", body: "De otro", version: 2 };
    document.change("Escribir", (text) => ({ ...text, title: "Mío" }));
    await done(document.flush());
    expect(backend.stored).toEqual({ title: "Mío", body: "De otro", version: 3 });
});

test("nobody's text is replaced before it has been kept", async () => {
    const { backend, document } = await open();
    backend.onLost = () =>
        Promise.reject(new RpcError({ code: "IO", message: "Disco lleno", retryable: true }));
    document.change("Escribir", (text) => ({ ...text, body: "Mío" }));
    backend.stored = { title: "Sal", body: "De otro", version: 2 };
    const refused = document.flush().catch(({ message }) => message);
    await vi.advanceTimersByTimeAsync(100);
    expect(await refused).toBe("Disco lleno");
    expect(backend.stored.body).toBe("De otro");
    expect(document.value?.body).toBe("Mío");
    const kept: string[] = [];
    backend.onLost = async () => void kept.push(backend.stored.body);
    await done(document.flush());
    expect(kept).toEqual(["De otro"]);
    expect(backend.stored.body).toBe("Mío");
});

test("an editor with a text of its own is asked for it once, and hears what came from elsewhere", async () => {
    const { backend, document } = await open();
    const taken = vi.fn();
    document.source.onTaken = taken;
    const put = vi.fn((text: Text) => ({ ...text, body: "Escrito" }));
    for (let letter = 0; letter < 5; letter++) document.write(put);
    document.change("Escribir", (text) => ({ ...text, title: "Sal y agua" }));
    await done(document.flush());
    expect(put).toHaveBeenCalledTimes(1);
    expect(backend.stored).toEqual({ title: "Sal y agua", body: "Escrito", version: 2 });
    await done(document.refresh());
    // But for its stamp, the answer to a save is nothing new.
    expect(taken.mock.calls.filter(([before, now]) => before.body !== now.body)).toEqual([]);
    taken.mockClear();

    // Two change it at once: each keeps what only he has changed.
    document.write((text) => ({ ...text, body: "Escrito dos veces" }));
    backend.stored = { ...backend.stored, title: "De otro", version: 3 };
    await done(document.refresh());
    expect(taken.mock.calls[0][1]).toEqual({ title: "De otro", body: "Escrito dos veces", version: 3 });
});

test("the answer to a save may bring what another window has stored, and leaves what was typed meanwhile", async () => {
    const { backend, document } = await open();
    backend.delay = 100;
    const taken = vi.fn();
    document.source.onTaken = taken;
    document.source.save = async (text) => {
        await new Promise((resume) => setTimeout(resume, backend.delay));
        return { ...text, title: "De otro", version: 2 };
    };
    document.write((text) => ({ ...text, body: "Un" }));
    const saving = document.flush();
    await vi.advanceTimersByTimeAsync(50);
    document.write((text) => ({ ...text, body: "Uno" }));
    await vi.advanceTimersByTimeAsync(50);
    expect(taken).toHaveBeenCalledWith(
        { title: "Sal", body: "Uno", version: 1 },
        { title: "De otro", body: "Uno", version: 2 },
    );
    await done(saving);
});

test("a method that changes the stored record comes after all that was typed, and is one step", async () => {
    const { backend, document } = await open();
    backend.delay = 100;
    document.source.stamps = ["version"];
    document.change("Escribir", (text) => ({ ...text, title: "Sal y agua" }));
    const replacing = document.replace("Completar", async () => {
        backend.stored = { ...backend.stored, body: "De un método", version: backend.stored.version + 1 };
        // The backend says at once that something has changed.
        void document.refresh();
        return backend.stored;
    });
    document.change("Escribir", (text) => ({ ...text, title: "Mientras tanto" }));
    await done(replacing);
    expect(document.value).toEqual({ title: "Mientras tanto", body: "De un método", version: 4 });
    document.undo();
    expect(document.value).toMatchObject({ title: "Sal y agua", body: "De un método" });
    document.undo();
    expect(document.value).toMatchObject({ title: "Sal y agua", body: "" });
    document.undo();
    expect(document.value).toMatchObject({ title: "Sal", body: "" });
    await done(document.flush());
    expect(backend.stored).toMatchObject({ title: "Sal", body: "" });
});

test("what was deleted elsewhere is gone, unless something typed in it waits", async () => {
    const { document } = await open();
    const deleted = new RpcError({ code: "NOT_FOUND", message: "No está", retryable: false });
    document.source = { ...document.source, load: () => Promise.reject(deleted) };
    document.change("Escribir", (text) => ({ ...text, body: "Menos sal" }));
    await document.refresh();
    expect(document.value?.body).toBe("Menos sal");
    await done(document.flush());
    await document.refresh();
    expect([document.value, document.error]).toEqual([undefined, deleted]);
});

test("nothing is asked of the backend while what was typed can't be saved", async () => {
    const { document } = await open();
    const call = vi.fn();
    document.source.save = () => Promise.reject(new Error("disco lleno"));
    document.change("Escribir", (text) => ({ ...text, title: "Nuevo" }));
    await expect(document.replace("Completar", call)).rejects.toThrow();
    expect(call).not.toHaveBeenCalled();
    expect(document.isLocked).toBe(false);
    expect(document.value?.title).toBe("Nuevo");
});

test("a value that a method has changed without storing it is one step, and nobody edits meanwhile", async () => {
    const { backend, document } = await open();
    document.change("Escribir", (text) => ({ ...text, title: "Sal" }));
    const rework = document.rework(async (text) => {
        await new Promise((resume) => setTimeout(resume, 100));
        return { label: "Proponer", value: { ...text, title: `${text.title} y tensión` } };
    }, "paso");
    document.change("Escribir", (text) => ({ ...text, title: "Perdido" }));
    backend.stored = { ...backend.stored, body: "De otro", version: 7 };
    await done(Promise.all([document.refresh(), rework]));
    expect(document.value).toMatchObject({ title: "Sal y tensión", body: "De otro" });
    await done(document.flush());
    expect(backend.stored).toMatchObject({ title: "Sal y tensión", body: "De otro" });

    expect([document.lastPlace, document.isUndone("paso")]).toEqual(["paso", false]);
    document.undo();
    expect(document.value?.title).toBe("Sal");
    expect(document.isUndone("paso")).toBe(true);
    document.redo();
    expect(document.isUndone("paso")).toBe(false);
});
