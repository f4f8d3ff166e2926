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

const linear = (colour: string) => parseHexColor(colour).map((channel) => (channel / 255) ** 2.2);

type Light = number[];

// What somebody sees who lacks the receptors for red, or those for green (Viénot, Brettel and Mollon 1999).
const eyes: ((light: Light) => Light)[] = [
    (light) => light,
    ([r, g, b]) => [0.112 * r + 0.888 * g, 0.112 * r + 0.888 * g, 0.004 * (r - g) + b],
    ([r, g, b]) => [0.2928 * r + 0.7072 * g, 0.2928 * r + 0.7072 * g, 0.022 * (g - r) + b],
];

// Lightness, green to red, blue to yellow, each as different as it looks (Oklab).
function seen([r, g, b]: Light) {
    const l = Math.cbrt(0.4122 * r + 0.5363 * g + 0.0514 * b);
    const m = Math.cbrt(0.2119 * r + 0.6807 * g + 0.1074 * b);
    const s = Math.cbrt(0.0883 * r + 0.2817 * g + 0.63 * b);
    return [
        0.2105 * l + 0.7936 * m - 0.0041 * s,
        1.978 * l - 2.4286 * m + 0.4506 * s,
        0.0259 * l + 0.7828 * m - 0.8087 * s,
    ];
}

// How different two colours look to those who tell them apart worst. Black and white are 1 apart.
export function colourDistance(one: string, other: string) {
    return Math.min(
        ...eyes.map((eye) => {
            const [first, second] = [one, other].map((colour) => seen(eye(linear(colour))));
            return Math.hypot(...first.map((part, index) => part - second[index]));
        }),
    );
}
