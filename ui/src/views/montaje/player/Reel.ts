import { isInWebview } from "../../../api/connection";

const SECOND = 1_000_000_000;
// Rounding must not lead to the picture before.
const WITHIN = 1_000_000;
// As near to a place as the program's window gets for sure: less than half a picture away.
const NEAR = 16 * WITHIN;
// A jump that ends elsewhere is tried again so many times.
const MOST_JUMPS = 3;
// No element tells the same time for longer while it plays.
const STANDS = 300;
// One that stands still for longer is loaded again, and gets twice as long.
const LONGEST_STANDSTILL = 1000;
// Once it has run for so long, it was no slow computer.
const WELL = 5000;

type Run = { ordered: number; from: number; hasMoved: boolean };

let sound: AudioContext | undefined;

function amplify(element: HTMLMediaElement) {
    sound ??= new AudioContext();
    void sound.resume();
    const gain = sound.createGain();
    sound.createMediaElementSource(element).connect(gain).connect(sound.destination);
    element.volume = 1;
    return gain;
}

// One media element, which stands or runs at some place in a file. Times are in nanoseconds of the file, but those of
// the wall clock in milliseconds.
export class Reel {
    readonly element = document.createElement("video");
    hasFailed = false;
    // How long an element takes from the order to play until it does.
    static delay = 40;
    // How long a jump takes.
    static jump = 150;
    // The program's window jumps to where it is to change the speed of what plays.
    static readonly stopsToChangeSpeed = isInWebview;
    #gain: GainNode | null = null;
    #target: number | null = null;
    #isSeeking = false;
    // Where the last jump leads, and how many have led there.
    #sought: number | null = null;
    #jumps = 0;
    // Where it stands since: the element may tell some milliseconds more or less, and would be sent there for ever.
    #place: number | null = null;
    #seekedAt = 0;
    #run: Run | null = null;
    #told = 0;
    #time = 0;
    #toldAt = 0;
    #remindedAt = 0;
    #patience = LONGEST_STANDSTILL;

    constructor(
        src: string,
        // Something has happened to it, or only time has passed.
        private readonly onChange: () => void,
    ) {
        const { element } = this;
        // Played before its data is there, the program's window copies the whole file to another place first.
        element.preload = "metadata";
        element.crossOrigin = "anonymous";
        element.playsInline = true;
        element.muted = true;
        element.addEventListener("loadedmetadata", () => this.#seek());
        element.addEventListener("seeked", () => this.#arrive());
        element.addEventListener("timeupdate", onChange);
        element.addEventListener("error", () => {
            this.hasFailed = true;
            onChange();
        });
        element.src = src;
    }

    get isReady() {
        return this.hasFailed || (this.#target === null && !this.#isSeeking && this.element.readyState >= 2);
    }

    get isRunning() {
        return this.#run?.hasMoved ?? false;
    }

    // When it was told to run.
    get since() {
        return this.#run?.ordered ?? Number.POSITIVE_INFINITY;
    }

    // Where it is now, or will be when it has got there.
    time(wall = performance.now()) {
        if (this.#target !== null) return this.#target;
        const told = this.element.currentTime * SECOND;
        const run = this.#run;
        if (!run) return this.#place ?? told;
        if (!run.hasMoved) {
            if (told === run.from) return told;
            run.hasMoved = true;
            Reel.delay += (Math.min(wall - run.ordered, 1000) - Reel.delay) / 4;
            [this.#told, this.#time, this.#toldAt] = [told, told, wall];
        }
        // Elements tell their time in steps. Between them it goes on by the wall clock.
        const speed = this.element.playbackRate * 1_000_000;
        const expected = this.#time + (wall - this.#toldAt) * speed;
        if (told === this.#told)
            return this.element.ended || wall - this.#toldAt < STANDS ? expected : this.#time;
        if (wall - run.ordered > WELL) this.#patience = LONGEST_STANDSTILL;
        const error = told - expected;
        this.#time = Math.abs(error) > 60_000_000 ? told : expected + error / 8;
        [this.#told, this.#toldAt] = [told, wall];
        return this.#time;
    }

    stand(time: number, tolerance = 0) {
        this.stop();
        const isLoaded = this.element.readyState >= 2 || this.#target !== null;
        if (isLoaded && Math.abs(this.time() - time) <= Math.max(tolerance, 2 * WITHIN)) return;
        this.#target = time;
        this.#seek();
    }

    stop() {
        if (this.#run) this.element.pause();
        this.#run = null;
    }

    run(speed: number) {
        const { element } = this;
        const wall = performance.now();
        const standing = this.#run && !element.ended ? wall - Math.max(this.since, this.#toldAt) : 0;
        if (standing > this.#patience) {
            this.#target = element.currentTime * SECOND;
            this.#run = null;
            this.#loadAgain();
        } else if (this.#run && standing > STANDS && this.#remindedAt < Math.max(this.since, this.#toldAt)) {
            // Told to play in the moment in which it stops, the program's window forgets it. Told so again and again,
            // one that begins slowly never would.
            this.#remindedAt = wall;
            element.pause();
            this.#play({ ...this.#run });
        }
        if (element.playbackRate !== speed) element.playbackRate = speed;
        if (this.#run || !this.isReady || this.hasFailed) return;
        this.#play({ ordered: wall, from: element.currentTime * SECOND, hasMoved: false });
    }

    hear(volume: number) {
        const { element } = this;
        if (element.muted !== (volume === 0)) element.muted = volume === 0;
        if (volume === 0) return;
        // No element is louder than its file.
        if (volume > 1) this.#gain ??= amplify(element);
        if (this.#gain) this.#gain.gain.value = volume;
        else if (element.volume !== volume) element.volume = volume;
    }

    close() {
        this.#gain?.disconnect();
        this.element.removeAttribute("src");
        this.element.load();
    }

    // It comes back to its target.
    #loadAgain() {
        this.#patience *= 2;
        this.#isSeeking = false;
        this.element.load();
    }

    #play(run: Run) {
        this.#run = run;
        this.#place = null;
        // Unless it was stopped meanwhile, it is tried again with the next frame.
        this.element.play().catch(() => {
            if (this.#run === run) this.#run = null;
        });
    }

    #seek() {
        if (this.#target === null || this.#isSeeking || this.element.readyState === 0) return;
        // Once at its end, the program's window goes nowhere before it plays. Loaded again, it comes back here.
        if (this.element.ended) return this.element.load();
        this.#isSeeking = true;
        this.#place = null;
        this.#jumps = this.#target === this.#sought ? this.#jumps + 1 : 1;
        this.#sought = this.#target;
        const begun = performance.now();
        this.#seekedAt = begun;
        // The program's window may never arrive.
        setTimeout(() => {
            if (this.#isSeeking && this.#seekedAt === begun) this.#loadAgain();
        }, this.#patience);
        // At the very end there is no picture.
        const last = this.element.duration * SECOND - WITHIN;
        this.element.currentTime = Math.min(this.#target + WITHIN, last) / SECOND;
    }

    #arrive() {
        this.#isSeeking = false;
        Reel.jump += (Math.min(performance.now() - this.#seekedAt, 2000) - Reel.jump) / 4;
        if (this.#target === null) return;
        const missed = Math.abs(this.element.currentTime * SECOND - this.#target);
        // Beyond the end of the file there is no place.
        const isWithin = !this.element.ended && this.#target < this.element.duration * SECOND;
        const isOther = this.#target !== this.#sought;
        if (isWithin && (isOther || (missed > NEAR && this.#jumps < MOST_JUMPS))) return this.#seek();
        this.#place = this.#target;
        this.#target = null;
        this.#sought = null;
        this.onChange();
    }
}
