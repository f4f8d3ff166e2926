import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";

// What was done to a recording's text, to be taken back and done again. It is found again after a visit elsewhere.
export type Step = { label: string; undo: () => Promise<unknown>; redo: () => Promise<unknown> };

type State = { done: Step[]; undone: Step[] };

const known = new Map<string, ReturnType<typeof makeSteps>>();

function makeSteps() {
    const store = createStore<State>(() => ({ done: [], undone: [] }));
    // Quick strokes of the key wait for each other.
    let last = Promise.resolve<unknown>(null);
    const inTurn = (work: () => Promise<unknown>) => {
        last = last.then(work, work);
    };
    return {
        store,
        add: (step: Step) => store.setState(({ done }) => ({ done: [...done, step], undone: [] })),
        undo() {
            const { done, undone } = store.getState();
            const step = done.at(-1);
            if (!step) return null;
            store.setState({ done: done.slice(0, -1), undone: [...undone, step] });
            inTurn(step.undo);
            return step.label;
        },
        redo() {
            const { done, undone } = store.getState();
            const step = undone.at(-1);
            if (!step) return null;
            store.setState({ done: [...done, step], undone: undone.slice(0, -1) });
            inTurn(step.redo);
            return step.label;
        },
    };
}

export function useSteps(session: string) {
    const steps = known.get(session) ?? makeSteps();
    known.set(session, steps);
    return { ...steps, ...useStore(steps.store) };
}
