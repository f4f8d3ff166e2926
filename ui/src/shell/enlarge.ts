import { bridge } from "../api/connection";
import { onRemembered, rememberedSize, rememberSize } from "../kit/remembered";

const NAME = "ampliación";
const USUAL = 100;
// In hundredths, as browsers have them.
const LEVELS = [50, 67, 80, 90, USUAL, 110, 125, 150, 175, 200, 250, 300];

// A mouse's wheel turns further than that with every notch; fingers on a touchpad send many small steps instead.
const NOTCH = 40;

const level = () => rememberedSize(NAME, USUAL);

function step(direction: 1 | -1) {
    const next =
        direction > 0 ? LEVELS.find((other) => other > level()) : LEVELS.findLast((other) => other < level());
    if (next) rememberSize(NAME, next);
}

const keys: Record<string, () => void> = {
    "+": () => step(1),
    // Where the plus sign needs Shift.
    "=": () => step(1),
    "-": () => step(-1),
    "0": () => rememberSize(NAME, USUAL),
};

// In the program's window, Ctrl with +, −, 0 or the wheel enlarges the page, for the next starts too. A browser does that
// by itself.
export function enlargeByKeys() {
    if (!bridge) return;
    const { enlarge } = bridge;
    let shown = USUAL;
    onRemembered(() => {
        if (shown === level()) return;
        shown = level();
        enlarge(shown / 100);
    });
    window.addEventListener("keydown", (event) => {
        const isWanted = (event.ctrlKey || event.metaKey) && !event.altKey && !event.defaultPrevented;
        if (!isWanted || !keys[event.key]) return;
        event.preventDefault();
        keys[event.key]();
    });
    let turned = 0;
    // What the wheel enlarges by itself, such as a timeline, has heard it before.
    window.addEventListener(
        "wheel",
        (event) => {
            if (!event.ctrlKey || event.defaultPrevented) return;
            event.preventDefault();
            turned = (turned * event.deltaY < 0 ? 0 : turned) + event.deltaY;
            if (Math.abs(turned) < NOTCH) return;
            step(turned < 0 ? 1 : -1);
            turned = 0;
        },
        { passive: false },
    );
}
