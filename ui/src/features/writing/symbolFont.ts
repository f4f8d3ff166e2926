// Fonts whose letters are none: what stands as "m" in Symbol reads "µ". The backend reads them in documents in the same
// way (src/editorial/documents/symbol_font.h, whose symbol_cases.json holds both to it).

// For the codes from 0x20 on, and for those from 0xA0 on. A blank stands for what has no character of its own.
const SYMBOLS =
    " !∀#∃%&∋()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_ αβχδεφγηιϕκλµνοπθρστυϖωξψζ{|}∼";
const MORE_SYMBOLS = "€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…  ↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊〈®©™∑";
const ARROWS: Record<number, string> = {
    223: "←",
    224: "→",
    225: "↑",
    226: "↓",
    239: "⇐",
    240: "⇒",
    251: "✗",
    252: "✓",
};
const UNKNOWN = "□";

const isSymbols = (font: string) => /^(symbol(mt|ps.*| .*)?|standard symbols.*)$/i.test(font);
const isPictures = (font: string) =>
    /^(wingdings|webdings|mt extra|marlett|zapfdingbats|monotype sorts)/i.test(font);
export const hasSymbols = (font: string) => isSymbols(font) || isPictures(font);

function shown(code: number, font: string) {
    if (isPictures(font)) return (/^wingdings$/i.test(font) && ARROWS[code]) || UNKNOWN;
    const found = (code < 0xa0 ? SYMBOLS[code - 0x20] : MORE_SYMBOLS[code - 0xa0]) ?? " ";
    return found === " " ? UNKNOWN : found;
}

// Whoever typed "µ", "×" or "÷" meant them, whatever the font makes of them.
export const asShown = (text: string, font: string) =>
    text.replace(/[!-\u007e\u00a1-\u00ff\uf021-\uf0ff]/g, (sign) => {
        const code = sign.charCodeAt(0);
        return /[µ×÷]/.test(sign) ? sign : shown(code > 0xff ? code - 0xf000 : code, font);
    });
