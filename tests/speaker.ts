import { chmodSync, mkdirSync, readFileSync, truncateSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import type { Page } from "playwright-core";

// What a speaker does with his text: reads on to a word, says nothing for some seconds, or goes on at another word.
export type Step = { readTo: number; wordsPerMinute?: number } | { silence: number } | { goTo: number };

type Said = { at: number; word: number; text: string };

// So many words of which no two sound alike: the last syllable depends on all others.
export function scriptWords(count: number) {
    const syllables = ["ba", "ce", "di", "fo", "gu", "la", "me", "ni", "po", "ru"];
    return Array.from({ length: count }, (_, word) => {
        const digits = [Math.floor(word / 100), Math.floor(word / 10), word];
        const check = digits[0] + 3 * digits[1] + 7 * word;
        return [...digits, check].map((digit) => syllables[digit % 10]).join("");
    });
}

// Somebody who reads a text aloud. Only a stand-in for the speech program hears him.
export class Speaker {
    // In seconds since he began.
    said: Said[] = [];
    #beganAt = 0;
    readonly #plan: string;

    constructor(
        readonly folder: string,
        readonly words: string[],
    ) {
        this.#plan = join(folder, "speaker.json");
        this.begin([]);
    }

    passages(length: number) {
        return Array.from({ length: Math.ceil(this.words.length / length) }, (_, index) =>
            this.words.slice(index * length, (index + 1) * length).join(" "),
        );
    }

    // The program that hears him, to be named by VELLAMOR_VELLAMOR_ASR.
    program() {
        const program = join(this.folder, "speaker.sh");
        const script = resolve(import.meta.dirname, "listener.mjs");
        writeFileSync(program, `#!/bin/sh\nexec node '${script}' '${this.#plan}' "$@"\n`);
        chmodSync(program, 0o755);
        return program;
    }

    killProgram() {
        process.kill(Number(readFileSync(`${this.#plan}.pid`, "utf8")), "SIGKILL");
    }

    // From now on he says this. The answer is how long it takes, in seconds.
    begin(steps: Step[]) {
        this.said = [];
        let at = 0;
        let word = 0;
        for (const step of steps) {
            if ("goTo" in step) word = step.goTo;
            else if ("silence" in step) at += step.silence;
            else
                for (; word < step.readTo; word++) {
                    at += 60 / (step.wordsPerMinute ?? 140);
                    // Some words are misheard, some are not heard at all.
                    const text = word % 9 === 5 ? "mmm" : word % 13 === 7 ? "" : this.words[word];
                    this.said.push({ at, word, text });
                }
        }
        this.#beganAt = Date.now();
        writeFileSync(this.#plan, JSON.stringify({ beganAt: this.#beganAt, said: this.said }));
        return at;
    }

    // The word that he has said last.
    word() {
        const now = (Date.now() - this.#beganAt) / 1000;
        return this.said.findLast(({ at }) => at <= now)?.word ?? 0;
    }
}

// Nobody opens the model where a stand-in plays the program.
export function installModel(dataDir: string) {
    const folder = join(dataDir, "modelos", "whisper");
    mkdirSync(folder, { recursive: true });
    const model = join(folder, "ggml-tiny.bin");
    writeFileSync(model, "");
    truncateSync(model, 77_691_713);
    return model;
}

// Which words stand in the line of the teleprompter that is being read, and how far the text has moved.
export function readingLine(page: Page) {
    return page.getByRole("region", { name: "Teleprompter" }).evaluate((prompter) => {
        const box = prompter.getBoundingClientRect();
        const line = box.top + box.height * 0.38;
        const tops = [...prompter.querySelectorAll("p[data-scene] span")].map(
            (word) => word.getBoundingClientRect().top,
        );
        const last = Math.max(
            0,
            tops.findLastIndex((top) => top <= line + 2),
        );
        return { first: tops.indexOf(tops[last]), last, offset: line - tops[0] };
    });
}
