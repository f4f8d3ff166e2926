import type { EdlItem, TimeRange, Word } from "../../../api/contracts";
import type { List } from "./edits";
import { type Heard, heardIn } from "./heard";
import { itemsOf, newItem, withNewItem } from "./items";
import { inLines, lengthOf } from "./subtitles";

const LONGEST_PAUSE = 700e6;
const LONGEST = 6e9;
const SHORTEST = 200e6;
// As long as the lines of a piece that has only short ones.
const USUAL_LINE = 32;

const middleOf = ({ start_ns, end_ns }: TimeRange) => (start_ns + end_ns) / 2;
const contains = ({ start_ns: start, end_ns: end }: TimeRange, at: number) => start <= at && at < end;
const isIn = (heard: Heard[], word: Word) => heard.some(({ source }) => contains(source, middleOf(word)));
const lengthHeard = (heard: Heard[]) =>
    heard.reduce((sum, { source }) => sum + source.end_ns - source.start_ns, 0);

const subtitlesOf = (edl: List) =>
    itemsOf(edl).flatMap(({ kind }) => (kind.type === "SUBTITLE" && kind.heard?.length ? [kind] : []));

// Parted where somebody pauses or ends a sentence, and as soon as two lines are full.
function grouped(words: Word[], line: number): Word[][] {
    const groups: Word[][] = [];
    for (const word of words) {
        const group = groups.at(-1);
        const last = group?.at(-1);
        const fits =
            group &&
            last &&
            word.start_ns - last.end_ns <= LONGEST_PAUSE &&
            !/[.!?…]$/.test(last.text) &&
            word.end_ns - group[0].start_ns <= LONGEST &&
            lengthOf([...group, word].map(({ text }) => text).join(" ")) <= 2 * line - 4;
        if (fits) group.push(word);
        else groups.push([word]);
    }
    return groups;
}

// Speech that a step has brought back into a piece with subtitles gets its own again, of what the transcript says.
export function withReturned<Edited extends List>(before: List, after: Edited, said: Word[]): Edited {
    const there = subtitlesOf(before);
    const [was, is] = [heardIn(before), heardIn(after)];
    if (there.length === 0 || lengthHeard(is) <= lengthHeard(was)) return after;
    const shown = subtitlesOf(after).flatMap(({ heard }) => heard ?? []);
    const missing = said.filter(
        (word) =>
            isIn(is, word) && !isIn(was, word) && !shown.some((other) => contains(other, middleOf(word))),
    );
    if (missing.length === 0) return after;
    const line = Math.max(
        USUAL_LINE,
        ...there.flatMap(({ text }) => text.split("\n").map((written) => lengthOf(written))),
    );
    const made = is.flatMap(({ source, timeline }): EdlItem[] => {
        const by = timeline.start_ns - source.start_ns;
        return grouped(
            missing.filter((word) => contains(source, middleOf(word))),
            line,
        ).map((heard) => {
            const start = Math.max(heard[0].start_ns + by, timeline.start_ns);
            const end = Math.min(heard[heard.length - 1].end_ns + by, timeline.end_ns);
            return newItem(
                { start_ns: start, end_ns: Math.max(end, start + SHORTEST) },
                {
                    type: "SUBTITLE",
                    text: inLines(
                        heard.map(({ text }) => ({ text, line: 0 })),
                        line,
                    ),
                    heard,
                },
            );
        });
    });
    return made.reduce((edl, subtitle) => withNewItem(edl, "SUBTITLES", subtitle), after);
}
