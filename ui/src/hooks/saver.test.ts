import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { useNotices } from "./notify";
import { Saver } from "./saver";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("saves the last text once the typing pauses, and at the latest after a while", async () => {
    const save = vi.fn(async (_: string) => {});
    const saver = new Saver();
    const type = (text: string) => saver.change(() => save(text), { pause: 800, longest: 2_000 });
    type("a");
    await vi.advanceTimersByTimeAsync(700);
    type("ab");
    await vi.advanceTimersByTimeAsync(700);
    expect(save).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(100);
    expect(save.mock.calls).toEqual([["ab"]]);
    for (const text of ["abc", "abcd", "abcde", "abcdef"]) {
        type(text);
        await vi.advanceTimersByTimeAsync(600);
    }
    expect(save.mock.calls).toEqual([["ab"], ["abcdef"]]);
});

test("never saves twice at a time, and ends with what was typed last", async () => {
    const finish: (() => void)[] = [];
    const saved: string[] = [];
    const saver = new Saver();
    const type = (text: string) =>
        saver.change(() => {
            saved.push(text);
            return new Promise<void>((resolve) => finish.push(resolve));
        });
    type("a");
    void saver.flush();
    type("ab");
    type("abc");
    await vi.advanceTimersByTimeAsync(2_000);
    expect(saved).toEqual(["a"]);
    finish[0]();
    await vi.advanceTimersByTimeAsync(0);
    expect(saved).toEqual(["a", "abc"]);
    expect(saver.progress.state).toBe("saving");
    finish[1]();
    await vi.advanceTimersByTimeAsync(0);
    expect(saver.progress.state).toBe("saved");
});

test("an old text that could not be saved never replaces a newer one, and somebody is told", async () => {
    const stored: string[] = [];
    const saver = new Saver();
    saver.change(() => Promise.reject(new Error("disco lleno")));
    await expect(saver.flush()).rejects.toThrow();
    expect(useNotices.getState().items.map(({ title }) => title)).toEqual(["Hay cambios sin guardar"]);
    // The view is opened again and typed in.
    saver.change(async () => void stored.push("nuevo"));
    await vi.advanceTimersByTimeAsync(10_000);
    expect(stored).toEqual(["nuevo"]);
    expect(saver.progress).toEqual({ state: "saved", error: null });
    expect(useNotices.getState().items).toEqual([]);
});

test("a failure that was seen is told once more to whoever has gone", async () => {
    useNotices.setState({ items: [] });
    const saver = new Saver();
    const leave = saver.subscribe(() => {});
    saver.change(() => Promise.reject(new Error("disco lleno")));
    await vi.advanceTimersByTimeAsync(12_000);
    expect(useNotices.getState().items).toEqual([]);
    leave();
    await vi.advanceTimersByTimeAsync(7_000);
    expect(useNotices.getState().items).toHaveLength(1);
});

test("typing during a save doesn't make the next one follow at once", async () => {
    const save = vi.fn(() => new Promise((resolve) => setTimeout(resolve, 50)));
    const saver = new Saver();
    for (let time = 0; time < 10_000; time += 40) {
        saver.change(save, { pause: 1_500, longest: 3_000 });
        await vi.advanceTimersByTimeAsync(40);
    }
    expect(save.mock.calls.length).toBeLessThan(5);
    await vi.advanceTimersByTimeAsync(2_000);
    expect(saver.progress.state).toBe("saved");
});
