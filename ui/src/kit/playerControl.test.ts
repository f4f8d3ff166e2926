import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Playable, PlayerControl } from "./playerControl";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("a recording that doesn't get going is loaded again and plays from the same place", () => {
    vi.stubGlobal("requestAnimationFrame", () => 0);
    vi.stubGlobal("cancelAnimationFrame", () => {});
    let isStuck = true;
    const media = Object.assign(new EventTarget(), {
        currentTime: 4,
        duration: 10,
        ended: false,
        muted: false,
        paused: true,
        playbackRate: 1,
        readyState: 1,
        pause: () => {},
        play: async () => {
            media.dispatchEvent(new Event("play"));
            if (!isStuck) media.currentTime += 0.5;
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
    expect(media.currentTime).toBe(4.5);
    expect(player.state.isPlaying).toBe(true);
});
