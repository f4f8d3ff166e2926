import { expect, test } from "vitest";
import { type Layout, Scroller } from "./Scroller";

// Words in lines of five; a new block every fifty, a new scene every two hundred.
function layoutOf(words: number, line: number): Layout {
    const top = (word: number) => Math.floor(word / 5) * line;
    const blocks = Array.from({ length: words / 50 }, (_, index) => index * 50);
    return {
        height: (words / 5) * line,
        words: Array.from({ length: words }, (_, word) => top(word)),
        blocks: blocks.map((word) => ({ top: top(word), scene: Math.floor(word / 200) })),
    };
}

function run(scroller: Scroller, seconds: number, frames = 60) {
    for (let frame = 0; frame < seconds * frames && !scroller.hasEnded; frame++)
        scroller.step(1 / frames, { isRunning: true, wordsPerMinute: 140 });
}

test("a text of five minutes takes five minutes, at any frame rate", () => {
    for (const frames of [60, 24]) {
        const scroller = new Scroller();
        scroller.show("guion", layoutOf(700, 48));
        run(scroller, 299, frames);
        expect(scroller.hasEnded).toBe(false);
        run(scroller, 2, frames);
        expect(scroller.hasEnded).toBe(true);
        expect(scroller.scene).toBe(3);
    }
});

test("a first frame that takes no time is not the last one", () => {
    const scroller = new Scroller();
    scroller.show("guion", layoutOf(100, 48));
    expect(scroller.step(0, { isRunning: true, wordsPerMinute: 140 })).toBe(true);
    expect(scroller.step(0, { isRunning: false, wordsPerMinute: 140 })).toBe(false);
});

test("another size of the text keeps the place, another text does not", () => {
    const scroller = new Scroller();
    scroller.show("guion", layoutOf(700, 48));
    run(scroller, 60);
    const line = Math.floor(scroller.offset / 48);
    scroller.show("guion", layoutOf(700, 90));
    expect(Math.floor(scroller.offset / 90)).toBe(line);
    scroller.show("otro", layoutOf(700, 90));
    expect(scroller.offset).toBe(0);
});

test("it jumps by blocks and stays within the text", () => {
    const scroller = new Scroller();
    scroller.show("guion", layoutOf(100, 48));
    const tops = ([1, 1, -1, -1, -1] as const).map((direction) => {
        scroller.jump(direction);
        return scroller.offset;
    });
    expect(tops).toEqual([480, 480, 0, 0, 0]);
});

test("a speaker is followed, a few words ahead of what was heard", () => {
    const scroller = new Scroller();
    scroller.show("guion", layoutOf(700, 48));
    run(scroller, 10);
    // Frame by frame, which word stands at the reading line in the end and how far the text went back on the way.
    function follow(spokenWord: number | null, seconds = 10, isRunning = true) {
        let back = 0;
        for (let frame = 0; frame < seconds * 60; frame++) {
            const before = scroller.offset;
            scroller.step(1 / 60, { isRunning, wordsPerMinute: 140, spokenWord });
            back += Math.max(0, before - scroller.offset);
        }
        return [scroller.word, Math.round(back / 48)];
    }
    const here = scroller.word;
    expect(follow(here)).toEqual([here + 5, 0]);
    expect(follow(100)).toEqual([105, 0]);
    // He pauses, is a little slower than the text, and says something again.
    expect(follow(100)).toEqual([105, 0]);
    expect(follow(102, 0.5)).toEqual([105, 0]);
    expect(follow(60)).toEqual([65, 8]);
    // Nobody listens any more, or the recording pauses.
    expect(follow(null, 1, false)).toEqual([65, 0]);
    expect(follow(65, 1, false)).toEqual([65, 0]);
});
