// The icons, drawn as one family on a 24 by 24 grid: strokes of one width with round ends, corners of radius 2,
// nothing outside 2.5 to 21.5. They are stroked, never filled.

function circle(x: number, y: number, radius: number) {
    const across = 2 * radius;
    return `M${x - radius} ${y}a${radius} ${radius} 0 1 0 ${across} 0a${radius} ${radius} 0 1 0 ${-across} 0`;
}

function box(x: number, y: number, width: number, height: number, radius = 2) {
    const arc = (dx: number, dy: number) => `a${radius} ${radius} 0 0 1 ${dx} ${dy}`;
    const across = width - 2 * radius;
    const down = height - 2 * radius;
    return (
        `M${x + radius} ${y}h${across}${arc(radius, radius)}v${down}${arc(-radius, radius)}` +
        `h${-across}${arc(-radius, -radius)}v${-down}${arc(radius, -radius)}`
    );
}

function dot(x: number, y: number, radius = 0.35) {
    return circle(x, y, radius);
}

// The point at a distance from a middle, in degrees clockwise from the top.
function point(distance: number, degrees: number, y = 12) {
    const angle = (degrees * Math.PI) / 180;
    return `${(12 + distance * Math.sin(angle)).toFixed(2)} ${(y - distance * Math.cos(angle)).toFixed(2)}`;
}

function arc(radius: number, from: number, to: number, y = 12) {
    return `M${point(radius, from, y)}A${radius} ${radius} 0 0 1 ${point(radius, to, y)}`;
}

// A wheel of eight teeth.
function wheel(inner: number, outer: number) {
    const corners = Array.from({ length: 8 }, (_, tooth) => {
        const at = tooth * 45;
        return [point(inner, at - 14), point(outer, at - 9), point(outer, at + 9), point(inner, at + 14)];
    });
    return `M${corners.flat().join("L")}z`;
}

function dashedCircle(radius: number, dashes: number) {
    const step = 360 / dashes;
    const half = step * 0.24;
    return Array.from({ length: dashes }, (_, dash) =>
        arc(radius, dash * step - half, dash * step + half),
    ).join("");
}

const lens = circle(10.5, 10.5, 6.75);
const handle = "M15.5 15.5l5 5";
const ring = circle(12, 12, 8.75);
const tray = "M4 20h16";
const hands = "M12 7.25V12l3.25 2";

export const icons = {
    home: "M3.5 11.25 12 4l8.5 7.25M5.75 9.5V18a2 2 0 0 0 2 2h8.5a2 2 0 0 0 2-2V9.5M10 20v-5.25h4V20",
    clapper:
        "M3.5 10.25h17V18a2 2 0 0 1-2 2h-13a2 2 0 0 1-2-2zM3.5 10.25l-.7-3.1 16.6-3.75.7 3.1zM8 6l2.6 2.5M13.2 4.85l2.6 2.5",
    bulb: "M9.25 17.5v-1.1c0-.9-.5-1.6-1.15-2.2a6.25 6.25 0 1 1 7.8 0c-.65.6-1.15 1.3-1.15 2.2v1.1zM10 20.75h4",
    pen: "M4 20l1-4.25L16.1 4.65a2 2 0 0 1 2.8 0l.45.45a2 2 0 0 1 0 2.8L8.25 19zM14 6.75 17.25 10",
    slides: `${box(6.5, 4.5, 11, 15)}M3 7.5v9M21 7.5v9`,
    camera: `${box(3, 6.5, 12.5, 11)}M15.5 10.75 21 7.5v9l-5.5-3.25`,
    scissors: `${circle(6, 6.75, 2.5)}${circle(6, 17.25, 2.5)}M8.2 8l12.3 8.5M8.2 16 20.5 7.5`,
    shieldCheck:
        "M12 3l7.25 2.6v5.15c0 4.7-2.9 8.2-7.25 10.25-4.35-2.05-7.25-5.55-7.25-10.25V5.6zM8.9 11.9l2.2 2.2 4.1-4.2",
    archive: `${box(3, 4.5, 18, 4.75, 1)}M4.75 9.25V18a2 2 0 0 0 2 2h10.5a2 2 0 0 0 2-2V9.25M10 13h4`,
    gear: `${wheel(7, 9.25)}${circle(12, 12, 2.75)}`,
    search: lens + handle,
    play: "M7 5.4v13.2a1 1 0 0 0 1.53.85l10.6-6.6a1 1 0 0 0 0-1.7L8.53 4.55A1 1 0 0 0 7 5.4z",
    pause: `${box(6, 5, 4, 14, 1)}${box(14, 5, 4, 14, 1)}`,
    stop: box(5.5, 5.5, 13, 13),
    mic: `${box(9, 3, 6, 11.5, 3)}M5.25 11.5a6.75 6.75 0 0 0 13.5 0M12 18.25V21`,
    monitor: `${box(3, 4, 18, 12.25)}M12 16.25V20M8.25 20h7.5`,
    check: "M4.5 12.75l4.75 4.75L19.5 7",
    checkDouble: "M2.75 12.75l4.5 4.5L16.5 7.5M11.75 16.5l.75.75L21.5 7.5",
    x: "M6 6l12 12M18 6 6 18",
    octagon: `M8.4 3.25h7.2l5.15 5.15v7.2l-5.15 5.15H8.4L3.25 15.6V8.4zM12 7.75v5${dot(12, 16)}`,
    triangle: `M10.27 4.6a2 2 0 0 1 3.46 0l7 12.4A2 2 0 0 1 19 20H5a2 2 0 0 1-1.73-3zM12 9.25v4.5${dot(12, 16.75)}`,
    eye: `M2.75 12C4.9 8 8.2 5.75 12 5.75S19.1 8 21.25 12C19.1 16 15.8 18.25 12 18.25S4.9 16 2.75 12z${circle(12, 12, 2.75)}`,
    eyeOff: "M3.5 3.5l17 17M9.9 6a9.6 9.6 0 0 1 2.1-.25c3.8 0 7.1 2.25 9.25 6.25a14 14 0 0 1-2.9 3.6M6.3 7.6A14 14 0 0 0 2.75 12c2.15 4 5.45 6.25 9.25 6.25a9 9 0 0 0 4.6-1.3M10 10.1a2.75 2.75 0 0 0 3.9 3.9",
    circle: ring,
    circleDashed: dashedCircle(8.75, 10),
    plus: "M12 5v14M5 12h14",
    minus: "M5 12h14",
    trash: "M4 6.75h16M9 6.75V5a1.25 1.25 0 0 1 1.25-1.25h3.5A1.25 1.25 0 0 1 15 5v1.75M5.9 6.75l.8 11.6a2 2 0 0 0 2 1.9h6.6a2 2 0 0 0 2-1.9l.8-11.6M10 11v5M14 11v5",
    download: `M12 4v11.25M7.25 10.5 12 15.25l4.75-4.75${tray}`,
    upload: `M12 15.5V4.25M7.25 9 12 4.25 16.75 9${tray}`,
    folder: "M3 7a2 2 0 0 1 2-2h3.9a2 2 0 0 1 1.4.6l1.3 1.3a2 2 0 0 0 1.4.6h6a2 2 0 0 1 2 2V17a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2z",
    clock: ring + hands,
    chevronRight: "M9.25 5.75 15.5 12l-6.25 6.25",
    chevronDown: "M5.75 9.25 12 15.5l6.25-6.25",
    chevronLeft: "M14.75 5.75 8.5 12l6.25 6.25",
    chevronUp: "M5.75 14.75 12 8.5l6.25 6.25",
    arrowLeft: "M20 12H4.5M10.75 5.75 4.5 12l6.25 6.25",
    arrowRight: "M4 12h15.5M13.25 5.75 19.5 12l-6.25 6.25",
    undo: "M8.25 4.75 4 9l4.25 4.25M4 9h10.75a5.25 5.25 0 0 1 0 10.5H9",
    redo: "M15.75 4.75 20 9l-4.25 4.25M20 9H9.25a5.25 5.25 0 0 0 0 10.5H15",
    link: "M10 13.75a4 4 0 0 0 5.75.15l3.1-3.1a4 4 0 0 0-5.65-5.65l-1.3 1.3M14 10.25a4 4 0 0 0-5.75-.15l-3.1 3.1a4 4 0 0 0 5.65 5.65l1.3-1.3",
    copy: `${box(8.75, 8.75, 11.75, 11.75)}M15.25 8.75V5.5a2 2 0 0 0-2-2H5.5a2 2 0 0 0-2 2v7.75a2 2 0 0 0 2 2h3.25`,
    external: "M14 4h6v6M20 4l-9.25 9.25M18.25 14v4a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2V7.75a2 2 0 0 1 2-2h4",
    wifiOff: `M3.5 3.5l17 17${arc(13.4, -43.6, -34, 19.2)}${arc(13.4, -10, 43.6, 19.2)}${arc(8.9, -43.3, -27, 19.5)}${arc(8.9, 17, 43.3, 19.5)}${arc(4.4, -43, -5, 19.6)}${dot(12, 19.5)}`,
    wifi: `${arc(13.4, -43.6, 43.6, 19.2)}${arc(8.9, -43.3, 43.3, 19.5)}${arc(4.4, -43, 43, 19.6)}${dot(12, 19.5)}`,
    lock: `${box(4.75, 10.5, 14.5, 10)}M8 10.5V7.25a4 4 0 0 1 8 0v3.25M12 14.5v2`,
    lockOpen: `${box(4.75, 10.5, 14.5, 10)}M8 10.5V7.25a4 4 0 0 1 7.6-1.7M12 14.5v2`,
    user: `${circle(12, 8, 4.25)}M4.25 20.25a7.9 7.9 0 0 1 15.5 0`,
    book: "M12 6.75C10.2 5.25 7.5 4.5 3.25 4.5v13.25c4.25 0 6.95.75 8.75 2.25 1.8-1.5 4.5-2.25 8.75-2.25V4.5C16.5 4.5 13.8 5.25 12 6.75zM12 6.75V20",
    calendar: `${box(3.5, 5.25, 17, 15)}M3.5 10h17M8 3.25v4M16 3.25v4`,
    tag: `M3.5 5.5v5.75a2 2 0 0 0 .6 1.4l7.7 7.7a2 2 0 0 0 2.8 0l5.75-5.75a2 2 0 0 0 0-2.8l-7.7-7.7a2 2 0 0 0-1.4-.6H5.5a2 2 0 0 0-2 2z${dot(8, 8)}`,
    filter: "M3.75 5h16.5l-6.5 7.75v4.5l-3.5 2.25v-6.75z",
    more: `${dot(5.5, 12, 0.6)}${dot(12, 12, 0.6)}${dot(18.5, 12, 0.6)}`,
    refresh:
        "M20.25 4v4.75H15.5M3.75 20v-4.75H8.5M4.6 9.5a8 8 0 0 1 13.3-2.9l2.35 2.15M19.4 14.5a8 8 0 0 1-13.3 2.9l-2.35-2.15",
    split: "M12 3.5v17M8.5 7H5a2 2 0 0 0-2 2v6a2 2 0 0 0 2 2h3.5M15.5 7H19a2 2 0 0 1 2 2v6a2 2 0 0 1-2 2h-3.5",
    cutBefore: "M16.5 3.5v17M4.5 9l6 6M10.5 9l-6 6",
    cutAfter: "M7.5 3.5v17M13.5 9l6 6M19.5 9l-6 6",
    cursor: "M4.75 4.75l5.5 15 2.75-6.75 6.75-2.75z",
    zoomIn: `${lens}${handle}M10.5 7.75v5.5M7.75 10.5h5.5`,
    mask: `${box(3.5, 5, 17, 14)}M3.9 15.5 14.4 5M9.6 19 20.1 8.5`,
    text: "M5 7.5V5h14v2.5M12 5v14M9.25 19h5.5",
    layers: "M12 3.5l8.75 4.5L12 12.5 3.25 8zM3.25 12 12 16.5 20.75 12M3.25 16 12 20.5 20.75 16",
    volume: "M4 9.5v5h3.5L12 18.75V5.25L7.5 9.5zM15.5 9.25a4 4 0 0 1 0 5.5M18.25 6.5a8 8 0 0 1 0 11",
    volumeOff: "M4 9.5v5h3.5L12 18.75V5.25L7.5 9.5zM16 9.5l5 5M21 9.5l-5 5",
    markStart: "M9.5 4H6v16h3.5M12 12h8M16.5 8.5 20 12l-3.5 3.5",
    markEnd: "M14.5 4H18v16h-3.5M12 12H4M7.5 8.5 4 12l3.5 3.5",
    info: `${ring}M12 11.25v5${dot(12, 8)}`,
    keyboard: `${box(2.75, 6, 18.5, 12)}${dot(6.5, 10)}${dot(10.2, 10)}${dot(13.8, 10)}${dot(17.5, 10)}M8 14.25h8`,
    flag: "M5.5 21V4M5.5 4.75h13l-2.75 4.25 2.75 4.25h-13",
    grip: `${dot(9, 6)}${dot(15, 6)}${dot(9, 12)}${dot(15, 12)}${dot(9, 18)}${dot(15, 18)}`,
    quote: "M9.75 6.5C6.4 7.5 4.25 9.9 4.25 13.4v4.1h5.5v-5H6.9M19.75 6.5c-3.35 1-5.5 3.4-5.5 6.9v4.1h5.5v-5H16.9",
    send: "M20.5 3.5 3.5 9.75l7.25 3.5 3.5 7.25zM10.75 13.25 20.5 3.5",
    sliders: `M4 7.25h7.5M16.5 7.25H20${circle(14, 7.25, 2.5)}M4 16.75h3.5M12.5 16.75H20${circle(10, 16.75, 2.5)}`,
    history: `M3.5 3.75V8.5h4.75M4 8.5a8.75 8.75 0 1 1-.6 5.5${hands}`,
    bell: "M5 16.75c1-1.1 1.25-2.4 1.25-4.5V10a5.75 5.75 0 0 1 11.5 0v2.25c0 2.1.25 3.4 1.25 4.5zM10 20.25h4",
    cpu: `${box(6.5, 6.5, 11, 11)}${box(10, 10, 4, 4, 0.5)}M9.5 3v3.5M14.5 3v3.5M9.5 17.5V21M14.5 17.5V21M3 9.5h3.5M3 14.5h3.5M17.5 9.5H21M17.5 14.5H21`,
    disk: `M3 14.25l2.75-7.9A2 2 0 0 1 7.64 5h8.72a2 2 0 0 1 1.89 1.35L21 14.25v3.25a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2zM4 13h16M6.75 16.25h5${dot(17, 16.25)}`,
    save: "M4 6a2 2 0 0 1 2-2h9.75L20 8.25V18a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2zM8 4v4.25h6.75V4M7.75 20v-6.5h8.5V20",
    sparkOff:
        "M3.5 3.5l17 17M10.15 6.5c.7-1.1 1.3-2.25 1.85-3.5 1.75 4 4 7.25 9 9-1.4.5-2.6 1.1-3.6 1.8M13.85 17.5c-.7 1.1-1.3 2.25-1.85 3.5-1.75-4-4-7.25-9-9 1.4-.5 2.6-1.1 3.6-1.8",
    frame: "M7 3v18M17 3v18M3 7h18M3 17h18",
    list: `M8.75 6H20.5M8.75 12H20.5M8.75 18H20.5${dot(4.25, 6)}${dot(4.25, 12)}${dot(4.25, 18)}`,
    grid: `${box(3.5, 3.5, 7, 7, 1)}${box(13.5, 3.5, 7, 7, 1)}${box(3.5, 13.5, 7, 7, 1)}${box(13.5, 13.5, 7, 7, 1)}`,
    kanban: `${box(3.25, 4, 4.5, 16, 1)}${box(9.75, 4, 4.5, 10, 1)}${box(16.25, 4, 4.5, 13, 1)}`,
    heading: "M6.5 5v14M17.5 5v14M6.5 12h11",
    paragraph: "M4 6h16M4 10h16M4 14h16M4 18h9.5",
    image: `${box(3.5, 4.75, 17, 14.5)}M3.75 16l4.5-4.5 4.25 4.25 2.75-2.5 5 4.25${circle(15.25, 9, 1.5)}`,
    table: `${box(3.5, 5, 17, 14)}M3.5 9.75h17M9.25 9.75V19M14.75 9.75V19`,
    chart: "M4 20h16M7.25 20v-6M12 20V5.5M16.75 20v-9.5",
    callout:
        "M5 4.5h14a2 2 0 0 1 2 2v8a2 2 0 0 1-2 2h-6.5L8 20.25V16.5H5a2 2 0 0 1-2-2v-8a2 2 0 0 1 2-2zM12 7.75v3.5M12 13.5v.1",
    handshake:
        "M3 7.5l4.25-2 4.75 2 4.75-2 4.25 2v7.75L12 20.25l-9-5zM12 7.5l-3.5 4a1.75 1.75 0 0 0 2.75 2L13 12l4.5 4",
    shapes: `${box(3.5, 3.5, 10, 10, 1)}${circle(15.25, 15.25, 5.25)}`,
    help: `${ring}M9.5 9.6a2.55 2.55 0 1 1 3.7 2.25c-.8.45-1.2.95-1.2 1.9${dot(12, 16.5)}`,
} satisfies Record<string, string>;

export type IconName = keyof typeof icons;
