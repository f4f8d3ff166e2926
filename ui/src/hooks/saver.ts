import { type RpcError, toRpcError } from "../api/rpc";
import { settleField } from "../kit/focus";
import type { SaveState } from "../kit/SaveMark";
import { notify } from "./notify";
import { areFormsChanged, changedField, leadTo } from "./unsaved";

const RETRY_AFTER = 5_000;

export type Pace = {
    // Saves once nothing has changed for so long,
    pause?: number;
    // and at the latest after this time. By itself that is a little less than the five seconds which nobody may lose.
    longest?: number;
};

type Progress = { state: SaveState; error: RpcError | null };

// Saves one record, whoever shows it and whether anybody still does. Saves never overlap, the last change always wins,
// and what could not be saved is tried again.
export class Saver {
    progress: Progress = { state: "saved", error: null };
    #unsaved: (() => Promise<unknown>) | null = null;
    #running: Promise<void> | null = null;
    #timer: ReturnType<typeof setTimeout> | undefined;
    #latest = 0;
    #isTold = false;
    #takeBack = () => {};
    readonly #listeners = new Map<() => void, () => boolean>();

    // The work writes what is to be stored at this moment; it takes the place of what was not saved yet.
    change(work: () => Promise<unknown>, { pause = 700, longest = 4_000 }: Pace = {}) {
        const now = Date.now();
        if (!this.#unsaved) this.#latest = now + longest;
        this.#unsaved = work;
        if (!this.#running) this.#report(this.progress.error ? "failed" : "waiting");
        this.#saveIn(Math.min(pause, this.#latest - now));
    }

    // Saves at once what is still unsaved. Fails if anything stays so.
    async flush() {
        clearTimeout(this.#timer);
        do await this.#saveOnce();
        while (this.#unsaved && !this.progress.error);
        if (this.progress.error) throw this.progress.error;
    }

    // The second says whether the user sees what is told to the first.
    subscribe = (listener: () => void, isSeen = () => true) => {
        this.#listeners.set(listener, isSeen);
        return () => {
            this.#listeners.delete(listener);
        };
    };

    #saveIn(milliseconds: number) {
        clearTimeout(this.#timer);
        this.#timer = setTimeout(() => this.#saveInTime(), Math.max(0, milliseconds));
    }

    // What changes during a save waits for its own pause, or fast typing would save without end.
    async #saveInTime() {
        await this.#running;
        if (this.#unsaved) await this.#saveOnce();
    }

    // Joins a save that runs already.
    #saveOnce() {
        this.#running ??= this.#save().finally(() => {
            this.#running = null;
        });
        return this.#running;
    }

    async #save() {
        const work = this.#unsaved;
        if (!work) return;
        this.#unsaved = null;
        this.#report("saving");
        try {
            await work();
        } catch (failure) {
            this.#unsaved ??= work;
            this.#saveIn(RETRY_AFTER);
            return this.#fail(toRpcError(failure));
        }
        this.#isTold = false;
        this.#takeBack();
        this.#report(this.#unsaved ? "waiting" : "saved", null);
    }

    // Where nobody looks at the record any more, its failure has to be told, once.
    #fail(error: RpcError) {
        this.#report("failed", error);
        const isSeen = [...this.#listeners.values()].some((sees) => sees());
        const isNew = !isSeen && !this.#isTold;
        this.#isTold = !isSeen;
        if (isNew)
            this.#takeBack = notify.error(error, {
                title: "Hay cambios sin guardar",
                action: { label: "Reintentar", run: () => void this.flush().catch(() => {}) },
            });
    }

    // A failure stays in sight until a save has succeeded.
    #report(state: SaveState, error = this.progress.error) {
        // Every letter reports that it waits.
        if (state === this.progress.state && error === this.progress.error) return;
        this.progress = { state, error };
        for (const listener of this.#listeners.keys()) listener();
    }
}

const savers = new Map<string, Saver>();

// The one saver of a record, by a name such as "script 4711". It outlives every view.
export function saverOf(record: string) {
    const saver = savers.get(record) ?? new Saver();
    savers.set(record, saver);
    return saver;
}

const isUnsaved = ({ progress }: Saver) => progress.state !== "saved";

const isAnythingUnsaved = () => areFormsChanged() || [...savers.values()].some(isUnsaved);

export function flushAll() {
    return Promise.allSettled([...savers.values()].filter(isUnsaved).map((saver) => saver.flush()));
}

const TYPING_PAUSE = 150;

// Before the program closes: it saves what it can, and objects if anything stays unsaved.
export function guardUnsaved() {
    let lastKey = 0;
    const onKey = () => {
        lastKey = Date.now();
    };
    window.addEventListener("keydown", onKey, true);
    // The letters are all there, but what they are written in may still take them in.
    async function finishTyping() {
        while (Date.now() - lastKey < TYPING_PAUSE)
            await new Promise((goOn) => setTimeout(goOn, TYPING_PAUSE));
        settleField();
        await flushAll();
    }
    window.addEventListener("vellamor://closing", (event) =>
        (event as CustomEvent<Promise<unknown>[]>).detail.push(finishTyping()),
    );
    window.addEventListener("vellamor://leaving", (event) => {
        if (!isAnythingUnsaved()) return;
        const field = changedField();
        (event as CustomEvent<string[]>).detail.push(field?.question ?? "¿Cerrar sin guardar los cambios?");
        if (field) leadTo(field);
    });
    window.addEventListener("beforeunload", (event) => {
        settleField();
        if (!isAnythingUnsaved()) return;
        void flushAll();
        event.preventDefault();
    });
    window.addEventListener("pagehide", () => void flushAll());
}
