// Where the text was, and how fast it moved: it goes on while the user looks at another view, and is found again after
// a reload.
type Place = { text: string; word: number; at: number; wordsPerMinute: number };

const KEY = "plato.lectura";

function lastPlace(): Place | null {
    return JSON.parse(sessionStorage.getItem(KEY) ?? "null");
}

export function keepPlace(place: Omit<Place, "at">) {
    sessionStorage.setItem(KEY, JSON.stringify({ ...place, at: Date.now() }));
}

// The text that was moving, if any was.
export function movingText() {
    const last = lastPlace();
    return last?.wordsPerMinute ? last.text : null;
}

// The word that the text has reached by now.
export function wordReached(text: string) {
    const last = lastPlace();
    if (last?.text !== text) return null;
    return last.word + ((Date.now() - last.at) / 60_000) * last.wordsPerMinute;
}
