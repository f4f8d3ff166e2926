import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Playable, PlayerControl } from "./playerControl";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("a recording that stands still is loaded again and plays from the same place", () => {
    vi.stubGlobal("requestAnimationFrame", (draw: (at: number) => void) =>
        setTimeout(() => draw(performance.now()), 16),
    );
    vi.stubGlobal("cancelAnimationFrame", clearTimeout);
    let isStuck = true;
    const media = Object.assign(new EventTarget(), {
        currentTime: 4,
        duration: 10,
        ended: false,
        muted: true,
        paused: true,
        playbackRate: 1,
        readyState: 1,
        pause: () => {},
        play: async () => {
            media.dispatchEvent(new Event("play"));
            media.currentTime += isStuck ? 0.03 : 0.5;
        },
        load: () => {
            isStuck = false;
            media.currentTime = 0;
            for (const type of ["emptied", "loadedmetadata"]) media.dispatchEvent(new Event(type));
        },
    }) satisfies Playable;
    const player = new PlayerControl();
    player.attach(media);
    player.play();
    vi.advanceTimersByTime(10_000);
    expect(media.currentTime).toBeCloseTo(4.53);
    expect(player.state.isPlaying).toBe(true);
    // Nobody has silenced this one.
    expect(media.muted).toBe(false);
    player.mute(true);
    player.play();
    expect(media.muted).toBe(true);
});

test("a pause is passed over and not counted", () => {
    vi.stubGlobal("requestAnimationFrame", (draw: (at: number) => void) =>
        setTimeout(() => draw(performance.now()), 16),
    );
    vi.stubGlobal("cancelAnimationFrame", clearTimeout);
    const second = 1e9;
    const media = Object.assign(new EventTarget(), {
        currentTime: 9.9,
        duration: 30,
        ended: false,
        muted: false,
        playbackRate: 1,
        readyState: 1,
        pause: () => {},
        play: async () => void media.dispatchEvent(new Event("play")),
    }) satisfies Playable;
    const player = new PlayerControl([{ start: 10 * second, end: 17 * second }]);
    player.attach(media);
    player.play();
    media.currentTime = 10.01;
    vi.advanceTimersByTime(50);
    media.dispatchEvent(new Event("seeked"));
    expect(media.currentTime).toBe(17);
    expect(player.shownTime(player.now)).toBe(10 * second);
    expect(player.shownTime(player.state.duration)).toBe(23 * second);
    expect([9, 10, 12].map((shown) => player.momentOf(shown * second) / second)).toEqual([9, 17, 19]);
});
