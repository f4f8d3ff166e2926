import type { SaveState } from "../kit/SaveMark";

const RETRY_AFTER = 5_000;

// Saves what is being typed once the typing pauses. Saves never overlap, the last value always wins, and what could
// not be saved is tried again.
export class Autosaver<Value> {
    #unsaved: { value: Value } | null = null;
    #running: Promise<void> | null = null;
    #timer: ReturnType<typeof setTimeout> | undefined;
    readonly #save: (value: Value) => Promise<unknown>;
    readonly #pause: number;
    readonly #report: (state: SaveState, failure?: unknown) => void;

    constructor(
        save: (value: Value) => Promise<unknown>,
        pause: number,
        report: (state: SaveState, failure?: unknown) => void,
    ) {
        this.#save = save;
        this.#pause = pause;
        this.#report = report;
    }

    change(value: Value) {
        this.#unsaved = { value };
        if (!this.#running) this.#report("waiting");
        this.#saveIn(this.#pause);
    }

    // Saves at once what is still unsaved.
    flush(): Promise<void> {
        clearTimeout(this.#timer);
        this.#running ??= this.#saveAll().finally(() => {
            this.#running = null;
        });
        return this.#running;
    }

    #saveIn(milliseconds: number) {
        clearTimeout(this.#timer);
        this.#timer = setTimeout(() => this.flush(), milliseconds);
    }

    async #saveAll() {
        while (this.#unsaved) {
            const { value } = this.#unsaved;
            this.#unsaved = null;
            this.#report("saving");
            try {
                await this.#save(value);
            } catch (failure) {
                this.#unsaved ??= { value };
                this.#saveIn(RETRY_AFTER);
                this.#report("failed", failure);
                return;
            }
        }
        this.#report("saved");
    }
}
