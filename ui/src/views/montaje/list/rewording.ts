// What was heard, and what somebody has written for it, as the backend puts them side by side
// (src/domain/spanish/spoken/rewording.h, whose cases hold both to it).

type Span = { first: number; end: number };

// Either may be empty, but not both.
export type Phrase = { heard: Span; written: Span };

function folded(word: string) {
    const letters = word
        .toLowerCase()
        .replace(/[àáâäçèéêëìíîïñòóôöùúûü]/g, (letter) => letter.normalize("NFD")[0])
        .replace(/[^\p{L}\p{N}]/gu, "");
    return letters || word;
}

const sizeOf = ({ first, end }: Span) => end - first;

function parted({ heard, written }: Phrase): Phrase[] {
    if (sizeOf(heard) !== sizeOf(written)) return [{ heard, written }];
    return Array.from({ length: sizeOf(heard) }, (_, index) => ({
        heard: { first: heard.first + index, end: heard.first + index + 1 },
        written: { first: written.first + index, end: written.first + index + 1 },
    }));
}

// All words of both in their order: one by one where both say the same, or as many words; else what was written anew as a
// whole. Capital letters, accents and marks make no difference.
export function align(heardWords: string[], writtenWords: string[]): Phrase[] {
    const [heard, written] = [heardWords.map(folded), writtenWords.map(folded)];
    // How many words both have in common from each pair of words on.
    const common = Array.from({ length: heard.length + 1 }, () => new Uint16Array(written.length + 1));
    for (let one = heard.length - 1; one >= 0; one--)
        for (let other = written.length - 1; other >= 0; other--)
            common[one][other] =
                heard[one] === written[other]
                    ? 1 + common[one + 1][other + 1]
                    : Math.max(common[one + 1][other], common[one][other + 1]);
    const phrases: Phrase[] = [];
    let [one, other] = [0, 0];
    let rewritten: Phrase = { heard: { first: 0, end: 0 }, written: { first: 0, end: 0 } };
    while (one < heard.length || other < written.length) {
        if (one < heard.length && other < written.length && heard[one] === written[other]) {
            phrases.push(...parted(rewritten), {
                heard: { first: one, end: one + 1 },
                written: { first: other, end: other + 1 },
            });
            one++;
            other++;
            rewritten = { heard: { first: one, end: one }, written: { first: other, end: other } };
        } else {
            if (one < heard.length && common[one + 1][other] === common[one][other]) one++;
            else other++;
            rewritten = {
                heard: { ...rewritten.heard, end: one },
                written: { ...rewritten.written, end: other },
            };
        }
    }
    return [...phrases, ...parted(rewritten)];
}
