// What the letters of a field are undone with.
type Field = HTMLInputElement | HTMLTextAreaElement;
type Step = { value: string; start: number | null; end: number | null };
type Steps = {
    past: Step[];
    future: Step[];
    now: string;
    // Of the page: the same field may show another record there.
    address: string;
    kind: string;
    at: number;
    // A letter with its accent is being put together.
    isComposing: boolean;
};

const MOST_STEPS = 200;
// Letters that follow each other faster are one step, as far as the end of a word.
const PAUSE = 1_000;

const allSteps = new WeakMap<Field, Steps>();

const stepOf = ({ value, selectionStart, selectionEnd }: Field): Step => ({
    value,
    start: selectionStart,
    end: selectionEnd,
});

// A text that has come from elsewhere begins anew.
function stepsOf(field: Field) {
    const known = allSteps.get(field);
    const address = window.location.href;
    if (known?.now === field.value && known.address === address) return known;
    const begun: Steps = {
        past: [],
        future: [],
        now: field.value,
        address,
        kind: "",
        at: 0,
        isComposing: false,
    };
    allSteps.set(field, begun);
    return begun;
}

const TEXTS =
    "textarea, input:not([type]), input:is([type=text], [type=search], [type=url], [type=password])";

// Where a field is a part of a longer text, as those of a post are, the steps of the whole text are those that count.
const hasSteps = (field: Field) => !field.readOnly && !field.closest("[data-own-steps]");

function fieldOf({ target }: Event) {
    if (!(target instanceof HTMLElement) || !target.matches(TEXTS)) return null;
    const field = target as Field;
    return hasSteps(field) ? field : null;
}

function go(field: Field, isBack: boolean) {
    const steps = stepsOf(field);
    const [from, to] = isBack ? [steps.past, steps.future] : [steps.future, steps.past];
    let step = from.pop();
    // An accent that was taken back has left the text as it was.
    while (step?.value === field.value) step = from.pop();
    if (!step) return;
    to.push(stepOf(field));
    // The page's own way to write into a field isn't heard by what draws it.
    const { prototype } = field instanceof HTMLInputElement ? HTMLInputElement : HTMLTextAreaElement;
    Object.getOwnPropertyDescriptor(prototype, "value")?.set?.call(field, step.value);
    field.setSelectionRange(step.start, step.end);
    steps.now = step.value;
    steps.kind = "";
    const inputType = isBack ? "historyUndo" : "historyRedo";
    field.dispatchEvent(new InputEvent("input", { bubbles: true, inputType }));
}

function onBeforeInput(event: InputEvent) {
    const field = fieldOf(event);
    if (!field) return;
    const { inputType, data } = event;
    if (inputType.startsWith("history")) {
        event.preventDefault();
        return go(field, inputType === "historyUndo");
    }
    const steps = stepsOf(field);
    const now = performance.now();
    // The accent comes first, then the letter in its place: together they are one that was typed.
    const isComposed = inputType.includes("Composition");
    const kind = isComposed ? "insertText" : inputType;
    const goesOn =
        (isComposed && steps.isComposing) ||
        (kind === steps.kind && now - steps.at < PAUSE && !/^\s/.test(data ?? ""));
    if (!goesOn || steps.past.length === 0) steps.past = [...steps.past, stepOf(field)].slice(-MOST_STEPS);
    steps.future = [];
    steps.kind = kind;
    steps.at = now;
    steps.isComposing = isComposed;
}

function onComposition(event: Event) {
    const field = fieldOf(event);
    if (field) stepsOf(field).isComposing = false;
}

function onInput(event: Event) {
    const field = fieldOf(event);
    const steps = field && allSteps.get(field);
    if (steps) steps.now = field.value;
}

function onKeyDown(event: KeyboardEvent) {
    if (!(event.ctrlKey || event.metaKey) || event.altKey) return;
    const key = event.key.toLowerCase();
    const isBack = key === "z" && !event.shiftKey;
    const field = isBack || key === "y" || key === "z" ? fieldOf(event) : null;
    if (!field) return;
    event.preventDefault();
    go(field, isBack);
}

// The page draws what has changed a moment later.
const DRAWN = 100;

// For a button that puts other texts into fields, such as an AI's proposal or the usual values: Ctrl+Z in such a field
// brings back what stood there. What comes from elsewhere in any other way may belong to another record, and begins
// anew.
export async function replaceTexts<Answer>(replace: () => Answer | Promise<Answer>) {
    const fields = [...document.querySelectorAll<Field>(TEXTS)].filter(hasSteps);
    const before = fields.map((field) => [field, stepsOf(field)] as const);
    const answer = await replace();
    await new Promise((resume) => setTimeout(resume, DRAWN));
    for (const [field, steps] of before) {
        const { now, address } = steps;
        if (now === field.value || allSteps.get(field) !== steps || address !== window.location.href)
            continue;
        steps.past = [...steps.past, { value: now, start: now.length, end: now.length }].slice(-MOST_STEPS);
        steps.future = [];
        steps.now = field.value;
        steps.kind = "";
    }
    return answer;
}

// Ctrl+Z in a field undoes what was typed there, and nothing of what lies around it. The program's window has no such thing
// of its own.
export function keepFieldSteps() {
    window.addEventListener("beforeinput", onBeforeInput, true);
    window.addEventListener("input", onInput, true);
    window.addEventListener("compositionstart", onComposition, true);
    window.addEventListener("keydown", onKeyDown, true);
}
