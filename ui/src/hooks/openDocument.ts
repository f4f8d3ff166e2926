import { type RpcError, toRpcError } from "../api/rpc";
import { isSame, merge } from "./merge";
import { type Pace, saverOf } from "./saver";

// What was changed within this time in the same place is one step.
const ONE_STEP = 900;
const MOST_STEPS = 100;

// How editing works. An open record has three states:
// - `#stored` is what the backend has, as far as it is known here.
// - `value` is what is shown. A change is in it at once, and is a step that undo takes back. Only an editor that keeps a
//   long text itself hands it over later (`write`).
// - What is on its way is the value as it was when the save began. Whoever writes on changes `value`, and that is saved
//   next: a record's saves never overlap.
//
// When somebody else saves, the record is read anew (`refresh`). What differs between `#stored` and `value` was changed
// here and stays, all else comes from him. Where both wrote in one paragraph, what stands here counts. His text is given
// to `onLost` to be kept before it is replaced; if that fails, the save fails too. A save that is refused
// because he was faster takes his changes in and is tried once more.
//
// A failure takes nothing away that was written here. What couldn't be saved stays in `value`, is shown as unsaved and
// tried again, and `flush` fails, so that nobody goes on with an old text. What couldn't be read leaves the last
// `value` and an `error`.

export type Source<Value> = {
    load: () => Promise<Value>;
    // May give what was stored, which can differ from what was sent. The label is that of the last step. The last value
    // is what the backend had, as far as was known here.
    save: (value: Value, label: string, before: Value) => Promise<unknown>;
    isStored?: (reply: unknown) => reply is Value;
    // Told when a change from elsewhere has been taken in: for editors that keep a text of their own.
    onTaken?: (before: Value, now: Value) => void;
    // Told when another window has written in a paragraph that was changed here too and isn't saved yet. What stands
    // here counts, so the other text must be kept before it is replaced.
    onLost?: () => Promise<unknown>;
    // Puts together what was changed here and elsewhere, where that can be done better than field by field.
    join?: (before: Value, mine: Value, theirs: Value, onLost?: (text: string) => void) => Value;
    // Fields that only the backend sets, such as a revision. Where they are named, nothing else is taken from the
    // answer to a save, and undo leaves them as they are.
    stamps?: (keyof Value)[];
    // Looks at every step before it is taken, and may add to it.
    review?: (before: Value, after: Value) => Value;
};

type WantedPlace = (place?: string) => boolean;
const everywhere = () => true;

let lastId = 0;

type Step<Value> = { id: number; label: string; place?: string; before: Value; after: Value; at: number };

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
    readonly #undone = new Set<string>();
    #loading: Promise<void> | null = null;
    #isOutdated = false;
    #saving: Promise<unknown> | null = null;
    #saves = 0;
    // What another window has written is being kept, before it is replaced.
    #keeping: Promise<unknown> | null = null;
    // How often somebody's text was found that is going to be replaced, since the last one was kept.
    #unkept = 0;
    #lastLabel = "";
    // While the backend changes the record nobody else does.
    isLocked = false;
    // What the user has typed while the record was locked. It is merged into what the backend returns; where both have
    // changed the same place, the backend's text stays.
    #meanwhile: { label: string; place?: string; before: Value; value: Value } | null = null;
    readonly #listeners = new Set<() => void>();
    readonly saver: ReturnType<typeof saverOf>;
    // Another object after every change, for those who compare.
    version = {};

    constructor(record: string, source: Source<Value>) {
        this.saver = saverOf(record);
        this.source = source;
        this.saver.subscribe(
            () => this.#tell(),
            () => this.#listeners.size > 0,
        );
    }

    get undoLabel() {
        return this.#past.at(-1)?.label ?? null;
    }

    get redoLabel() {
        return this.#future.at(-1)?.label ?? null;
    }

    // The step that undo would take back, for a notice that offers it: no other step ever has this number.
    get lastStep() {
        return this.#past.at(-1)?.id ?? null;
    }

    // Whether a step of this place was taken back, and not done again.
    isUndone(place: string) {
        return this.#undone.has(place);
    }

    // Where the step was made that undo would take back.
    get lastPlace() {
        return this.#past.at(-1)?.place ?? null;
    }

    // Changes of one label and place that follow each other quickly are one step. Gives the value as it is then.
    change(label: string, next: Value | ((value: Value) => Value), place?: string) {
        const before = this.value;
        if (before === undefined) return before;
        const from = this.isLocked ? (this.#meanwhile?.value ?? before) : before;
        const wanted = typeof next === "function" ? (next as (value: Value) => Value)(from) : next;
        if (this.isLocked) {
            this.#meanwhile = { label, place, before: this.#meanwhile?.before ?? before, value: wanted };
            return before;
        }
        if (isSame(before, wanted)) return before;
        const after = this.#reviewed(before, wanted);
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
            this.#remember({ label, place, before, after, at: now });
        }
        this.#future = [];
        this.#set(after, label);
        return after;
    }

    // For an editor that keeps a long text itself, and the steps for undo. What the function gives is asked for once it
    // is needed, not with every letter; the last one counts. It changes nothing that others change here.
    write(put: (value: Value) => Value) {
        if (this.isLocked) return;
        this.#unwritten = put;
        this.saver.change(() => this.#save(), this.pace);
    }

    // Puts into the value what was written.
    settle() {
        if (!this.#unwritten || this.value === undefined) return;
        this.value = this.#unwritten(this.value);
        this.#unwritten = null;
    }

    // The last step, or the last one made in a place that is wanted; those after it stay. Gives what it was.
    undo(isWanted: WantedPlace = everywhere) {
        const step = this.#take(this.#past, isWanted);
        if (!step) return null;
        this.#future.push(step);
        if (step.place) this.#undone.add(step.place);
        this.#goTo(step.after, step.before, `Deshacer: ${step.label}`);
        return step.label;
    }

    redo(isWanted: WantedPlace = everywhere) {
        const step = this.#take(this.#future, isWanted);
        if (!step) return null;
        this.#past.push({ ...step, at: 0 });
        if (step.place) this.#undone.delete(step.place);
        this.#goTo(step.before, step.after, step.label);
        return step.label;
    }

    #take(steps: Step<Value>[], isWanted: WantedPlace) {
        const at = this.isLocked ? -1 : steps.findLastIndex(({ place }) => isWanted(place));
        return at < 0 ? undefined : steps.splice(at, 1)[0];
    }

    // For a method that changes the stored record and answers with it: everything is saved first, nobody edits
    // meanwhile, and the answer is one step, whose number this gives; null if nothing has changed.
    async replace(label: string, call: () => Promise<Value>) {
        if (this.isLocked || this.value === undefined) return null;
        const last = this.lastStep;
        let made = last;
        await this.#lockedWhile(async () => {
            try {
                await this.flush();
                await this.#answer(label, call());
                made = this.lastStep;
            } catch (failure) {
                // It may have been stored all the same.
                void this.refresh();
                throw failure;
            }
        }).finally(() => this.#catchUp());
        return made === last ? null : made;
    }

    // For a method that is given the value and answers with a changed one, but stores nothing: nobody edits meanwhile.
    // The answer is one step, unless there is none.
    async rework(call: (value: Value) => Promise<{ label: string; value: Value } | null>, place?: string) {
        const before = this.value;
        if (this.isLocked || before === undefined) return;
        try {
            const answer = await this.#lockedWhile(() => call(before));
            // What came from elsewhere meanwhile stays.
            if (answer) this.change(answer.label, (now) => merge(before, answer.value, now), place);
        } finally {
            this.#catchUp();
        }
    }

    #catchUp() {
        const typed = this.#meanwhile;
        this.#meanwhile = null;
        if (typed) this.change(typed.label, (now) => merge(typed.before, now, typed.value), typed.place);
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

    async #lockedWhile<Answer>(work: () => Promise<Answer>) {
        this.isLocked = true;
        this.#tell();
        try {
            return await work();
        } finally {
            this.isLocked = false;
            this.#tell();
        }
    }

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
                // It would pass for a stored one. What was typed and isn't saved stays in sight.
                if (this.error.code === "NOT_FOUND" && this.saver.progress.state === "saved")
                    this.#stored = this.value = undefined;
            }
        }
        this.#tell();
    }

    #learn(stored: Value) {
        this.settle();
        const before = this.value;
        const lost: string[] = [];
        const merged =
            before === undefined
                ? stored
                : this.#join(this.#stored as Value, before, stored, (text) => lost.push(text));
        if (lost.length > 0) {
            this.#unkept++;
            // The next save waits for it, and tries again if it fails.
            this.#keepLost().catch(() => {});
        }
        this.#stored = stored;
        this.value = before === undefined ? merged : this.#reviewed(before, merged);
        this.#tellTaken(before);
        if (this.value === merged) this.#tell();
        else this.#set(this.value, this.#lastLabel);
    }

    #join(old: Value, mine: Value, theirs: Value, onLost?: (text: string) => void) {
        return (this.source.join ?? merge)(old, mine, theirs, onLost);
    }

    #tellTaken(before: Value | undefined) {
        const now = this.value as Value;
        if (before !== undefined && !isSame(before, now)) this.source.onTaken?.(before, now);
    }

    #set(value: Value, label: string) {
        this.value = value;
        this.#lastLabel = label;
        this.saver.change(() => this.#save(), this.pace);
        this.#tell();
    }

    // From one end of a step to the other. What others have changed since stays.
    #goTo(from: Value, to: Value, label: string) {
        const current = this.value as Value;
        this.#set(this.#reviewed(to, this.#stamped(merge(from, to, current), current)), label);
    }

    #reviewed(before: Value, after: Value) {
        return this.source.review?.(before, after) ?? after;
    }

    #stamped(value: Value, from: Value): Value {
        const stamps = this.source.stamps ?? [];
        return stamps.length > 0
            ? { ...value, ...Object.fromEntries(stamps.map((name) => [name, from[name]])) }
            : value;
    }

    #remember(step: Omit<Step<Value>, "id">) {
        this.#past = [...this.#past, { ...step, id: ++lastId }].slice(-MOST_STEPS);
    }

    async #answer(label: string, call: Promise<Value>) {
        const before = this.value as Value;
        // What is read meanwhile may be older or newer than the answer.
        this.#saves++;
        this.#saving = call;
        try {
            const stored = await call;
            this.#stored = stored;
            const after = this.#reviewed(before, stored);
            if (isSame(before, this.#stamped(after, before))) {
                this.value = after;
                return;
            }
            this.#remember({ label, before, after, at: 0 });
            this.#future = [];
            this.value = after;
            this.#tellTaken(before);
            if (after !== stored) this.#set(after, label);
        } finally {
            this.#saving = null;
        }
    }

    async #send() {
        this.settle();
        const sent = this.value as Value;
        const reply = await this.source.save(sent, this.#lastLabel, this.#stored as Value);
        const stored = this.source.isStored?.(reply) ? reply : sent;
        const known = this.source.stamps ? this.#stamped(sent, stored) : stored;
        // The answer may bring what another window has stored meanwhile. What was typed since then stays.
        this.settle();
        const before = this.value as Value;
        this.value = this.#join(sent, before, known);
        this.#stored = known;
        this.#tellTaken(before);
    }

    #keepLost() {
        const found = this.#unkept;
        this.#keeping ??= (this.source.onLost?.() ?? Promise.resolve())
            .then(() => {
                if (this.#unkept === found) this.#unkept = 0;
            })
            .finally(() => {
                this.#keeping = null;
            });
        return this.#keeping;
    }

    async #save() {
        while (this.#unkept > 0) await this.#keepLost();
        try {
            await this.#attempt();
        } catch (failure) {
            if (toRpcError(failure).code !== "CONFLICT") throw failure;
            // Somebody else was faster. With his changes taken in, the next try may do.
            await this.refresh();
            if (this.#unkept > 0) {
                while (this.#unkept > 0) await this.#keepLost();
                await this.refresh();
            }
            await this.#attempt();
        }
    }

    async #attempt() {
        this.#saves++;
        this.#saving = this.#send();
        try {
            await this.#saving;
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
