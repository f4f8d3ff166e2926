import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SaveState } from "../kit/SaveMark";
import { Autosaver } from "./autosaver";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function saver(save: (text: string) => Promise<unknown>) {
    const states: SaveState[] = [];
    return { states, autosaver: new Autosaver(save, 800, (state) => states.push(state)) };
}

test("saves the last text once the typing pauses", async () => {
    const save = vi.fn(async () => {});
    const { autosaver } = saver(save);
    autosaver.change("a");
    await vi.advanceTimersByTimeAsync(700);
    autosaver.change("ab");
    await vi.advanceTimersByTimeAsync(700);
    expect(save).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(100);
    expect(save.mock.calls).toEqual([["ab"]]);
});

test("never saves twice at a time, and ends with what was typed last", async () => {
    const finish: (() => void)[] = [];
    const saved: string[] = [];
    const { autosaver, states } = saver((text) => {
        saved.push(text);
        return new Promise<void>((resolve) => finish.push(resolve));
    });
    autosaver.change("a");
    void autosaver.flush();
    autosaver.change("ab");
    autosaver.change("abc");
    await vi.advanceTimersByTimeAsync(2_000);
    expect(saved).toEqual(["a"]);
    finish[0]();
    await vi.advanceTimersByTimeAsync(0);
    expect(saved).toEqual(["a", "abc"]);
    expect(states.at(-1)).toBe("saving");
    finish[1]();
    await vi.advanceTimersByTimeAsync(0);
    expect(states.at(-1)).toBe("saved");
});

test("keeps what could not be saved and tries again", async () => {
    const save = vi.fn(async (_: string) => {});
    save.mockRejectedValueOnce(new Error("disco lleno"));
    const { autosaver, states } = saver(save);
    autosaver.change("a");
    await autosaver.flush();
    expect(states.at(-1)).toBe("failed");
    await vi.advanceTimersByTimeAsync(5_000);
    expect(save.mock.calls).toEqual([["a"], ["a"]]);
    expect(states.at(-1)).toBe("saved");
});
