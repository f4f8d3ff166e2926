export const isHexColor = (colour: string) => /^#[0-9a-f]{6}$/i.test(colour);

// What is no colour reads as black.
export function parseHexColor(colour: string) {
    const value = isHexColor(colour) ? Number.parseInt(colour.slice(1), 16) : 0;
    return [value >> 16, (value >> 8) & 255, value & 255];
}

export function mixColor(one: string, other: string, part: number) {
    const target = parseHexColor(other);
    const mixed = parseHexColor(one).map((channel, index) =>
        Math.round(Math.min(255, Math.max(0, channel + (target[index] - channel) * part)))
            .toString(16)
            .padStart(2, "0"),
    );
    return `#${mixed.join("")}`.toUpperCase();
}

export function relativeLuminance(colour: string) {
    const [red, green, blue] = parseHexColor(colour).map((channel) => {
        const share = channel / 255;
        return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
    });
    return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

export function contrastRatio(one: string, other: string) {
    const [darker, lighter] = [relativeLuminance(one), relativeLuminance(other)].sort((a, b) => a - b);
    return (lighter + 0.05) / (darker + 0.05);
}

const INK = "#16171A";
const PAPER = "#F7F7F7";

export function readableTextOn(colour: string) {
    return contrastRatio(colour, INK) >= contrastRatio(colour, PAPER) ? INK : PAPER;
}
