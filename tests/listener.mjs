// Plays the speech program for a text that moves with the voice: no small model knows the words of a script. Hears what
// a speaker says at this moment by his plan, which speaker.ts writes.
//
//     node tests/listener.mjs PLAN serve …
import { readFileSync, statSync, writeFileSync } from "node:fs";
import { createInterface } from "node:readline";

const BYTES_IN_A_SECOND = 32_000;
// How long ago the newest sound ended, and how long recognition takes, in seconds.
const SINCE = 0.3;
const THINKING = 0.5;

const tell = (message) => console.log(JSON.stringify(message));

const [, , plan] = process.argv;
writeFileSync(`${plan}.pid`, `${process.pid}`);
tell({ type: "ready", protocol: 1, model_type: "tiny", multilingual: true });
for await (const line of createInterface({ input: process.stdin })) {
    const { id, wav } = JSON.parse(line);
    const { beganAt, said } = JSON.parse(readFileSync(plan, "utf8"));
    const end = (Date.now() - beganAt) / 1000 - SINCE;
    const length = statSync(wav).size / BYTES_IN_A_SECOND;
    const heard = said.filter(({ at }) => at > end - length && at <= end);
    await new Promise((resume) => setTimeout(resume, THINKING * 1000));
    const text = heard.map(({ text }) => text).join(" ");
    const segment = { t0_ms: 0, t1_ms: Math.round(length * 1000), text, no_speech_prob: 0, words: [] };
    tell({
        type: "result",
        id,
        language: "es",
        duration_ms: segment.t1_ms,
        elapsed_ms: THINKING * 1000,
        segments: text ? [segment] : [],
    });
}
