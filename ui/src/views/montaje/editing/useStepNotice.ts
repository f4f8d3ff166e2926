import { create } from "zustand";
import { useNotice } from "../../../hooks/useNotice";
import type { OpenList } from "./openList";

type Told = { step: number | null; title: string; body?: string };

const useTold = create<Told>(() => ({ step: null, title: "" }));

// Tells what a step has done that the user may not have expected. It can be taken back until he goes on.
export const tellStep = (told: Told) => useTold.setState(told, true);

export function useStepNotice({ list, lastStep, undo }: OpenList) {
    const { step, title, body } = useTold();
    useNotice(
        `paso ${list.id}`,
        step !== null && step === lastStep
            ? { tone: "ok", title, body, action: { label: "Deshacer", run: () => undo?.() } }
            : null,
    );
}
