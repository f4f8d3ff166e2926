// Where things stand in the text, in pixels from its beginning.
export type Layout = { height: number; words: number[]; blocks: { top: number; scene: number }[] };

export type Reading = {
    isRunning: boolean;
    wordsPerMinute: number;
    // The number of the word that was just heard, where somebody listens.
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
    #speed = 0;
    #spokenWord: number | null = null;
    #sinceWord = 0;

    // Another text begins at its beginning. The same one, in another size, stays at the word that is being read.
    show(text: string, layout: Layout) {
        const before = this.#layout.words;
        const word = lastReached(before, this.offset);
        this.#layout = layout;
        if (text !== this.#text) {
            this.#text = text;
            this.scene = 0;
            this.rewind();
        } else {
            this.#moveTo(this.offset + (layout.words[word] ?? 0) - (before[word] ?? 0));
        }
    }

    // Tells whether there is more to move.
    step(elapsed: number, { isRunning, wordsPerMinute, spokenWord = null }: Reading) {
        const seconds = Math.min(elapsed, LONGEST_STEP);
        const { height, words } = this.#layout;
        if (spokenWord !== this.#spokenWord) {
            this.#spokenWord = spokenWord;
            this.#sinceWord = 0;
        }
        if (spokenWord !== null) {
            this.#speed = 0;
            this.#sinceWord += seconds;
            const ahead = isRunning ? Math.min(MOST_AHEAD, (this.#sinceWord * wordsPerMinute) / 60) : 0;
            const word = Math.min(words.length - 1, Math.floor(spokenWord + ahead));
            const way = Math.min(height, words[word] ?? this.offset) - this.offset;
            this.#moveTo(this.offset + way * (1 - Math.exp(-seconds / WORD_SETTLES)));
            return isRunning || Math.abs(way) > 0.5;
        }
        const wanted = isRunning && words.length ? ((wordsPerMinute / 60) * height) / words.length : 0;
        this.#speed += (wanted - this.#speed) * (1 - Math.exp(-seconds / SPEED_SETTLES));
        if (Math.abs(wanted - this.#speed) < 0.05) this.#speed = wanted;
        this.#moveTo(this.offset + this.#speed * seconds);
        return wanted !== 0 || this.#speed !== 0;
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

    #stopAt(offset: number) {
        this.#speed = 0;
        this.hasEnded = false;
        this.#moveTo(offset);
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
