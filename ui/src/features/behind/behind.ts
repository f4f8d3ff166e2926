import { create } from "zustand";
import type { PieceBehind, TimeRange } from "../../api/contracts";
import { useMethod } from "../../hooks/useMethod";

// A piece keeps what it was made of. Where the text of its recording was corrected or cut since, it is behind, and says so
// until it isn't.

type Cut = { range: TimeRange; what: string };
type Recent = { sentences: string[]; cuts: Cut[] };

// What was done to a recording's text since the program runs. Older corrections are found by the backend; a piece may
// keep on purpose what was cut out earlier.
const useRecent = create<Record<string, Recent>>(() => ({}));
const none: Recent = { sentences: [], cuts: [] };

const add = (session: string, { sentences, cuts }: Partial<Recent>) =>
    useRecent.setState(({ [session]: { sentences: known, cuts: others } = none }) => ({
        [session]: {
            sentences: [...new Set([...known, ...(sentences ?? [])])],
            cuts: [...others, ...(cuts ?? [])],
        },
    }));

export const noteCorrected = (session: string, sentence: string) => add(session, { sentences: [sentence] });

// The last words say what it was, for whoever did it.
export const noteCut = (session: string, ranges: TimeRange[], what: string) =>
    add(session, { cuts: ranges.map((range) => ({ range, what })) });

const isBehind = ({ corrections, removed }: PieceBehind) => corrections.length + removed.length > 0;

// The pieces of a recording that still say or play what its text doesn't any more. Undefined until that is known.
export function usePiecesBehind(session: string | null) {
    const { sentences, cuts } = useRecent((all) => (session && all[session]) || none);
    const changes = { sentences, removed: cuts.map(({ range }) => range) };
    const { data } = useMethod("media.pieces_behind", session ? { session_id: session, changes } : null, {
        changes: ["transcript", "cut", "edl", "piece"],
        isFleeting: true,
    });
    return {
        changes,
        cuts,
        behind: data?.filter(isBehind),
        // Somebody may look for the correction there.
        byHand: data?.filter((piece) => !isBehind(piece) && piece.by_hand.length > 0),
    };
}

export const listed = (names: string[]) =>
    names.length > 1 ? `${names.slice(0, -1).join(", ")} y ${names[names.length - 1]}` : (names[0] ?? "");

const MOST_NAMED = 4;

// "«salbutanol» pasa a «salbutamol»".
function changesOf(pieces: PieceBehind[]) {
    const texts = pieces.flatMap(({ corrections }) =>
        corrections.map(({ before, now }) =>
            before && now
                ? `«${before}» pasa a «${now}»`
                : before
                  ? `se quita «${before}»`
                  : `se añade «${now}»`,
        ),
    );
    const all = [...new Set(texts)];
    const rest = all.length - MOST_NAMED;
    return listed(rest > 1 ? [...all.slice(0, MOST_NAMED), `${rest} cambios más`] : all);
}

const overlap = (one: TimeRange, other: TimeRange) =>
    one.start_ns < other.end_ns && other.start_ns < one.end_ns;

const covers = (one: TimeRange, other: TimeRange) =>
    one.start_ns <= other.start_ns && one.end_ns >= other.end_ns;

// Those that the pieces still hold. One that was given back may lie where a smaller one was made since, and only that is
// to be named.
function cutsHeld(pieces: PieceBehind[], cuts: Cut[]) {
    const parts = pieces.flatMap(({ removed }) => removed);
    const whole = cuts.filter(({ range }) => parts.some((part) => covers(part, range)));
    return cuts.filter(
        (cut) =>
            whole.includes(cut) ||
            parts.some(
                (part) => overlap(part, cut.range) && !whole.some(({ range }) => overlap(part, range)),
            ),
    );
}

// What they say still, what would change, and what the button is called that does it.
export function describeBehind(pieces: PieceBehind[], cuts: Cut[]) {
    const isOne = pieces.length === 1;
    const isWrong = pieces.some(({ corrections }) => corrections.length > 0);
    const held = cutsHeld(pieces, cuts);
    const says = [
        held.length > 0 &&
            `${isOne ? "conserva" : "conservan"} ${listed([...new Set(held.map(({ what }) => what))])}`,
        isWrong && `${isOne ? "dice" : "dicen"} lo de antes: ${changesOf(pieces)}`,
    ].filter(Boolean);
    const verb = isWrong && held.length > 0 ? "Cambiarlo" : isWrong ? "Corregirlo" : "Quitarlo";
    return { says: says.join(" y "), verb, isWrong };
}
