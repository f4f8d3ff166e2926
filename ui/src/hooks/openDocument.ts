import { type RpcError, toRpcError } from "../api/rpc";
import { isSame, merge } from "./merge";
import { type Pace, saverOf } from "./saver";

// What was changed within this time in the same place is one step.
const ONE_STEP = 1_000;
const MOST_STEPS = 200;

export type Source<Value> = {
    load: () => Promise<Value>;
    // May give what was stored, which can differ from what was sent.
    save: (value: Value) => Promise<unknown>;
    isStored?: (reply: unknown) => reply is Value;
    // Told when a change from elsewhere has been taken in: for editors that keep a text of their own.
    onTaken?: (before: Value, now: Value) => void;
};

type Step<Value> = { label: string; place?: string; before: Value; after: Value; at: number };

// A stored record that is being edited, with all that was done to it. It outlives the views that show it.
export class OpenDocument<Value> {
    value: Value | undefined;
    error: RpcError | null = null;
    source: Source<Value>;
    pace: Pace | undefined;
    // As the backend has it.
    #stored: Value | undefined;
    #unwritten: ((value: Value) => Value) | null = null;
    #past: Step<Value>[] = [];
    #future: Step<Value>[] = [];
    #loading: Promise<void> | null = null;
    #isOutdated = false;
    #saving: Promise<void> | null = null;
    #saves = 0;
    readonly #listeners = new Set<() => void>();
    readonly saver: ReturnType<typeof saverOf>;
    // Another object after every change, for those who compare.
    version = {};

    constructor(record: string, source: Source<Value>) {
        this.saver = saverOf(record);
        this.source = source;
        this.saver.subscribe(() => this.#tell());
    }

    get undoLabel() {
        return this.#past.at(-1)?.label ?? null;
    }

    get redoLabel() {
        return this.#future.at(-1)?.label ?? null;
    }

    // Changes of one label and place that follow each other quickly are one step.
    change(label: string, next: Value | ((value: Value) => Value), place?: string) {
        const before = this.value;
        if (before === undefined) return;
        const after = typeof next === "function" ? (next as (value: Value) => Value)(before) : next;
        if (isSame(before, after)) return;
        const last = this.#past.at(-1);
        const now = Date.now();
        if (
            last &&
            last.label === label &&
            last.place === place &&
            now - last.at < ONE_STEP &&
            !this.#future.length
        ) {
            last.after = after;
            last.at = now;
        } else {
            this.#past = [...this.#past, { label, place, before, after, at: now }].slice(-MOST_STEPS);
        }
        this.#future = [];
        this.#set(after);
    }

    // For an editor that keeps a long text itself, and the steps for undo. What the function gives is asked for once it
    // is needed, not with every letter; the last one counts. It changes nothing that others change here.
    write(put: (value: Value) => Value) {
        this.#unwritten = put;
        this.saver.change(() => this.#save(), this.pace);
    }

    // Puts into the value what was written.
    settle() {
        if (!this.#unwritten || this.value === undefined) return;
        this.value = this.#unwritten(this.value);
        this.#unwritten = null;
    }

    undo() {
        const step = this.#past.pop();
        if (!step || this.value === undefined) return;
        this.#future.push(step);
        // What others have changed since stays.
        this.#set(merge(step.after, step.before, this.value));
    }

    redo() {
        const step = this.#future.pop();
        if (!step || this.value === undefined) return;
        this.#past.push({ ...step, at: 0 });
        this.#set(merge(step.before, step.after, this.value));
    }

    // Takes in what the backend has now, and leaves what was typed and isn't saved yet.
    refresh() {
        this.#isOutdated = true;
        this.#loading ??= this.#load().finally(() => {
            this.#loading = null;
        });
        return this.#loading;
    }

    // For actions that change the stored record on the backend. Fails if anything stays unsaved.
    flush() {
        return this.saver.flush();
    }

    subscribe = (listener: () => void) => {
        this.#listeners.add(listener);
        return () => {
            this.#listeners.delete(listener);
        };
    };

    async #load() {
        while (this.#isOutdated) {
            this.#isOutdated = false;
            await this.#saving?.catch(() => {});
            const saves = this.#saves;
            try {
                const stored = await this.source.load();
                // An answer from before a save would bring the old text back.
                if (saves !== this.#saves) this.#isOutdated = true;
                else this.#learn(stored);
                this.error = null;
            } catch (failure) {
                this.error = toRpcError(failure);
            }
        }
        this.#tell();
    }

    #learn(stored: Value) {
        this.settle();
        const before = this.value;
        this.value = before === undefined ? stored : merge(this.#stored, before, stored);
        this.#stored = stored;
        if (before !== undefined && !isSame(before, this.value)) this.source.onTaken?.(before, this.value);
        this.#tell();
    }

    #set(value: Value) {
        this.value = value;
        this.saver.change(() => this.#save(), this.pace);
        this.#tell();
    }

    async #send() {
        this.settle();
        const sent = this.value as Value;
        const reply = await this.source.save(sent);
        const stored = this.source.isStored?.(reply) ? reply : sent;
        this.value = merge(sent, this.value as Value, stored);
        this.#stored = stored;
    }

    async #save() {
        this.#saves++;
        this.#saving = this.#send();
        try {
            await this.#saving;
        } catch (failure) {
            this.#saving = null;
            // Somebody else was faster. With his changes taken in, the next try may do.
            if (toRpcError(failure).code === "CONFLICT") await this.refresh();
            throw failure;
        } finally {
            this.#saving = null;
        }
    }

    #tell() {
        this.version = {};
        for (const listener of this.#listeners) listener();
    }
}

const MOST_KEPT = 30;
const documents = new Map<string, OpenDocument<unknown>>();

// The one open document of a record, by a name such as "script 4711". The last ones stay, with their steps.
export function documentOf<Value>(record: string, source: Source<Value>) {
    const known = documents.get(record) as OpenDocument<Value> | undefined;
    const document = known ?? new OpenDocument(record, source);
    documents.delete(record);
    documents.set(record, document as OpenDocument<unknown>);
    for (const [name, { saver }] of documents)
        if (documents.size > MOST_KEPT && name !== record && saver.progress.state === "saved")
            documents.delete(name);
    return document;
}
