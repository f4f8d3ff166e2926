// Where things stand in the text, in pixels from its beginning.
export type Layout = { height: number; words: number[]; blocks: { top: number; scene: number }[] };

export type Reading = {
    isRunning: boolean;
    wordsPerMinute: number;
    // The number of the word that the speaker has reached, where somebody listens to him.
    spokenWord?: number | null;
};

// In seconds.
const LONGEST_STEP = 0.1;
const SPEED_SETTLES = 0.35;
const WORD_SETTLES = 0.4;
// How many words the text runs ahead of the last one that was heard.
const MOST_AHEAD = 6;

export type ScrollerListener = { onMove: () => void; onScene: (scene: number) => void; onEnd: () => void };

const lastReached = (tops: number[], offset: number) => tops.findLastIndex((top) => top <= offset + 1);

// Moves a text past the reading line at the speaker's pace.
export class Scroller {
    // What of the text is at the reading line.
    offset = 0;
    scene = 0;
    hasEnded = false;
    // Who shows the text.
    listener: ScrollerListener | null = null;
    #text = "";
    #layout: Layout = { height: 0, words: [], blocks: [] };
    // The first word of each line, and what comes after the last one.
    #lines: { word: number; top: number }[] = [];
    #speed = 0;
    #spokenWord: number | null = null;
    #sinceWord = 0;
    // How far the text has followed the speaker, in words.
    #followed = 0;

    // Another text begins at its beginning. The same one, in another size, stays at the word that is being read.
    show(text: string, layout: Layout) {
        const before = this.#layout.words;
        const word = lastReached(before, this.offset);
        this.#layout = layout;
        const { words, height } = layout;
        this.#lines = words.flatMap((top, word) => (top === words[word - 1] ? [] : [{ word, top }]));
        this.#lines.push({ word: words.length, top: height });
        if (text !== this.#text) {
            this.#text = text;
            this.scene = 0;
            this.rewind();
        } else {
            this.#moveTo(this.offset + (words[word] ?? 0) - (before[word] ?? 0));
        }
    }

    // The number of the word that is being read.
    get word() {
        return Math.floor(this.#wordAt(this.offset));
    }

    // Tells whether there is more to move.
    step(elapsed: number, { isRunning, wordsPerMinute, spokenWord = null }: Reading) {
        const seconds = Math.min(elapsed, LONGEST_STEP);
        if (spokenWord !== null)
            return this.#follow(spokenWord, seconds, isRunning ? wordsPerMinute / 60 : 0);
        this.#spokenWord = null;
        const { height, words } = this.#layout;
        const wanted = isRunning && words.length ? ((wordsPerMinute / 60) * height) / words.length : 0;
        this.#speed += (wanted - this.#speed) * (1 - Math.exp(-seconds / SPEED_SETTLES));
        if (Math.abs(wanted - this.#speed) < 0.05) this.#speed = wanted;
        this.#moveTo(this.offset + this.#speed * seconds);
        // The text may not have been measured yet.
        return isRunning || this.#speed !== 0;
    }

    // Runs ahead of what was heard, and waits when that was too far. Only a speaker who goes back takes the text along.
    #follow(spokenWord: number, seconds: number, wordsPerSecond: number) {
        this.#speed = 0;
        if (this.#spokenWord === null) this.#followed = this.#wordAt(this.offset);
        else if (spokenWord < this.#spokenWord) this.#followed = spokenWord;
        if (spokenWord !== this.#spokenWord) this.#sinceWord = 0;
        this.#spokenWord = spokenWord;
        this.#sinceWord += seconds;
        const ahead = Math.min(MOST_AHEAD, this.#sinceWord * wordsPerSecond);
        const last = this.#layout.words.length - 1;
        this.#followed = Math.max(this.#followed, Math.min(last, spokenWord + ahead));
        const way = this.#offsetOf(this.#followed) - this.offset;
        this.#moveTo(this.offset + way * (1 - Math.exp(-seconds / WORD_SETTLES)));
        return wordsPerSecond > 0 || Math.abs(way) > 0.5;
    }

    jump(direction: 1 | -1) {
        const { blocks } = this.#layout;
        if (!blocks.length) return;
        const current = this.#blockAt(this.offset);
        const next = Math.max(0, Math.min(blocks.length - 1, current + direction));
        this.#stopAt(blocks[next].top);
    }

    rewind() {
        this.#stopAt(0);
    }

    goTo(word: number) {
        const { words, height } = this.#layout;
        this.#stopAt(word < words.length ? this.#offsetOf(word) : height);
    }

    #stopAt(offset: number) {
        this.#speed = 0;
        this.#spokenWord = null;
        this.hasEnded = false;
        this.#moveTo(offset);
    }

    // Between two lines the words pass evenly.
    #wordAt(offset: number) {
        const next = this.#lines.findIndex(({ top }) => top > offset);
        if (next === 0) return 0;
        if (next < 0) return this.#layout.words.length;
        const [line, after] = [this.#lines[next - 1], this.#lines[next]];
        return line.word + ((offset - line.top) / (after.top - line.top)) * (after.word - line.word);
    }

    #offsetOf(place: number) {
        const next = this.#lines.findIndex(({ word }) => word > place);
        if (next < 1) return this.offset;
        const [line, after] = [this.#lines[next - 1], this.#lines[next]];
        return line.top + ((place - line.word) / (after.word - line.word)) * (after.top - line.top);
    }

    #blockAt(offset: number) {
        return lastReached(
            this.#layout.blocks.map(({ top }) => top),
            offset,
        );
    }

    #moveTo(offset: number) {
        const { height, blocks } = this.#layout;
        this.offset = Math.max(0, Math.min(height, offset));
        this.listener?.onMove();
        const scene = blocks[this.#blockAt(this.offset)]?.scene ?? 0;
        if (blocks.length && scene !== this.scene) {
            this.scene = scene;
            this.listener?.onScene(scene);
        }
        if (height > 0 && this.offset >= height - 0.5 && !this.hasEnded) {
            this.hasEnded = true;
            this.listener?.onEnd();
        }
    }
}
