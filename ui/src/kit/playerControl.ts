import { useEffect, useState, useSyncExternalStore } from "react";
import { withoutPauses, withPauses } from "./pauses";

const SECOND = 1_000_000_000;
const MILLISECOND = 1_000_000;
const SPEEDS = [1, 2, 4];
// After so many milliseconds a jump from the end won't arrive any more.
const PATIENCE = 300;
// After so many, one that should play but stands still is loaded again. On a busy computer it may only be slow, so it
// gets twice as long each time.
const LONGEST_STANDSTILL = 1500;
const MOST_RELOADS = 4;

export type Range = { start: number; end: number };

export type PlayerState = {
    isReady: boolean;
    isPlaying: boolean;
    // In nanoseconds, like every time here.
    duration: number;
    // Negative while it runs backwards.
    speed: number;
    isMuted: boolean;
    hasFailed: boolean;
    start: number | null;
    end: number | null;
};

// A media element, or what plays like one.
export type Playable = Pick<
    HTMLMediaElement,
    "currentTime" | "duration" | "ended" | "muted" | "pause" | "play" | "playbackRate" | "readyState"
> &
    Partial<Pick<HTMLMediaElement, "load" | "paused" | "seeking">> &
    Pick<EventTarget, "addEventListener">;

const unloaded: PlayerState = {
    isReady: false,
    isPlaying: false,
    duration: 0,
    speed: 1,
    isMuted: false,
    hasFailed: false,
    start: null,
    end: null,
};

// Plays one recording. Others follow its time frame by frame, without any of them being drawn anew by React.
export class PlayerControl {
    state = unloaded;
    frame = SECOND / 25;
    #media: Playable | null = null;
    #listening: AbortController | null = null;
    // Where it goes once the last jump is done: a jump that nobody waits for holds up the next one.
    #wanted: number | null = null;
    #isWaitingToPlay = false;
    #isLoadedAgain = false;
    #drawing = 0;
    #lastDrawn = 0;
    #until: number | null = null;
    #reloads = 0;
    #isSilenced = false;
    #moved = { to: 0, at: 0 };
    readonly #listeners = new Set<() => void>();
    readonly #followers = new Set<(now: number) => void>();

    // Nothing was recorded in the pauses: they are passed over, and the times that are shown don't count them.
    constructor(readonly pauses: Range[] = []) {}

    shownTime(time: number) {
        return withoutPauses(time, this.pauses);
    }

    momentOf(shown: number) {
        return withPauses(shown, this.pauses);
    }

    get now() {
        return this.#wanted ?? Math.round((this.#media?.currentTime ?? 0) * SECOND);
    }

    // Sent to the very end of a file, the program's window can lock up.
    protected get last() {
        return this.state.duration - MILLISECOND;
    }

    subscribe = (listener: () => void) => {
        this.#listeners.add(listener);
        return () => {
            this.#listeners.delete(listener);
        };
    };

    // Calls back with the time, at once and for every picture from then on.
    follow(follower: (now: number) => void) {
        this.#followers.add(follower);
        follower(this.now);
        return () => {
            this.#followers.delete(follower);
        };
    }

    attach(media: Playable | null) {
        this.#listening?.abort();
        cancelAnimationFrame(this.#drawing);
        this.#media = media;
        this.#wanted = null;
        this.#isWaitingToPlay = false;
        if (!media) return;
        this.#listening = new AbortController();
        const on = (type: string, listener: () => void) =>
            media.addEventListener(type, listener, { signal: this.#listening?.signal });
        on("emptied", () => this.#isLoadedAgain || this.#set({ ...unloaded, isMuted: media.muted }));
        on("loadedmetadata", () => this.#load(media));
        on("durationchange", () => this.#set({ duration: this.#durationOf(media) }));
        on("play", () => {
            // The sound system begins a film silently when another one was silenced last.
            if (media.muted !== this.#isSilenced) media.muted = this.#isSilenced;
            this.#start();
        });
        on("pause", () => this.#set({ isPlaying: this.state.speed < 0 && this.state.isPlaying }));
        on("seeked", () => this.#arrive());
        on("timeupdate", () => this.#tell());
        on("volumechange", () => this.#set({ isMuted: media.muted }));
        on("error", () => this.#set({ hasFailed: true, isPlaying: false }));
        if (media.readyState > 0) this.#load(media);
    }

    play() {
        this.#reloads = 0;
        this.#play();
    }

    #play() {
        const media = this.#media;
        if (!media) return;
        // Played sooner, the program's window copies the whole recording to another place first.
        if (media.readyState === 0) {
            this.#isWaitingToPlay = true;
            return;
        }
        if (this.now >= this.state.duration - this.frame) this.seek(0);
        this.#run(1);
    }

    pause() {
        this.#isWaitingToPlay = false;
        this.#until = null;
        this.#media?.pause();
        this.#set({ isPlaying: false, speed: 1 });
    }

    toggle() {
        if (this.state.isPlaying) this.pause();
        else this.play();
    }

    seek(time: number) {
        if (!this.#media) return;
        const isUnderWay = this.#wanted !== null;
        this.#wanted = Math.round(
            Math.min(Math.max(0, time), this.state.duration ? this.last : Number.POSITIVE_INFINITY),
        );
        if (!isUnderWay) this.#jump(this.#media, this.#wanted / SECOND);
        this.#tell();
    }

    // Once at its end, the program's window goes nowhere before it plays or is loaded again.
    #jump(media: Playable, seconds: number) {
        if (media.ended)
            setTimeout(() => {
                if (this.#media !== media || !media.paused || !media.seeking) return;
                this.#isLoadedAgain = true;
                media.load?.();
            }, PATIENCE);
        media.currentTime = seconds;
    }

    step(frames: number) {
        this.pause();
        // To the middle of a frame, where no rounding leads to its neighbour.
        this.seek((Math.floor(this.now / this.frame + 0.01) + frames + 0.5) * this.frame);
    }

    // Once more in the same direction is faster, as on an editing desk.
    shuttle(direction: 1 | -1) {
        const { isPlaying, speed } = this.state;
        const isFaster = isPlaying && Math.sign(speed) === direction;
        const next = isFaster ? (SPEEDS[SPEEDS.indexOf(Math.abs(speed)) + 1] ?? SPEEDS.at(-1) ?? 1) : 1;
        this.#run(direction * next);
    }

    setSpeed(speed: number) {
        if (this.#media) this.#media.playbackRate = speed;
        this.#set({ speed });
    }

    markStart(time: number | null = this.now) {
        const { end } = this.state;
        this.#set({ start: time, end: end !== null && time !== null && end <= time ? null : end });
    }

    markEnd(time: number | null = this.now) {
        const { start } = this.state;
        this.#set({ end: time, start: start !== null && time !== null && start >= time ? null : start });
    }

    playRange(
        { start, end }: Range = { start: this.state.start ?? 0, end: this.state.end ?? this.state.duration },
    ) {
        this.seek(start);
        this.#until = end;
        this.#run(1);
    }

    mute(isMuted: boolean) {
        this.#isSilenced = isMuted;
        if (this.#media) this.#media.muted = isMuted;
    }

    #durationOf({ duration }: Playable) {
        return Number.isFinite(duration) ? Math.round(duration * SECOND) : 0;
    }

    #load(media: Playable) {
        this.#set({
            isReady: true,
            hasFailed: false,
            duration: this.#durationOf(media),
            isMuted: media.muted,
        });
        if (this.#isLoadedAgain && this.#wanted !== null) media.currentTime = this.#wanted / SECOND;
        this.#isLoadedAgain = false;
        if (this.#isWaitingToPlay) this.#play();
        this.#isWaitingToPlay = false;
    }

    #run(speed: number) {
        const media = this.#media;
        if (!media) return;
        this.#set({ speed, isPlaying: true });
        if (speed > 0) {
            media.playbackRate = speed;
            media.play().catch(() => this.#isLoadedAgain || this.#set({ isPlaying: false }));
        } else {
            // No browser plays backwards: it jumps from picture to picture.
            media.pause();
            this.#start();
        }
    }

    #watch(media: Playable, at: number) {
        if (media.currentTime !== this.#moved.to) this.#moved = { to: media.currentTime, at };
        if (at - this.#moved.at < LONGEST_STANDSTILL * 2 ** this.#reloads) return;
        this.#moved.at = at;
        if (!media.load || media.ended || ++this.#reloads > MOST_RELOADS) return;
        this.#wanted ??= this.now;
        this.#isLoadedAgain = true;
        this.#isWaitingToPlay = true;
        media.load();
    }

    #start() {
        this.#set({ isPlaying: true });
        cancelAnimationFrame(this.#drawing);
        this.#lastDrawn = performance.now();
        this.#moved.at = this.#lastDrawn;
        this.#drawing = requestAnimationFrame(this.#draw);
    }

    #draw = (at: number) => {
        const { isPlaying, speed } = this.state;
        if (!isPlaying) return;
        if (speed < 0) this.#goBack(at - this.#lastDrawn);
        else if (this.#media) {
            this.#watch(this.#media, at);
            const pause = this.#pauseAt(this.now);
            if (pause && this.now < this.last) this.seek(pause.end);
        }
        this.#lastDrawn = at;
        if (this.#until !== null && this.now >= this.#until) {
            const end = this.#until;
            this.pause();
            this.seek(end);
        }
        this.#tell();
        this.#drawing = requestAnimationFrame(this.#draw);
    };

    #goBack(milliseconds: number) {
        const time = this.now + this.state.speed * milliseconds * 1_000_000;
        this.seek(this.#pauseAt(time)?.start ?? time);
        if (time <= 0) this.pause();
    }

    #pauseAt(time: number) {
        return this.pauses.find(({ start, end }) => time >= start && time < end);
    }

    #arrive() {
        const media = this.#media;
        if (!media || this.#wanted === null) return;
        // Somebody has asked for another place meanwhile.
        if (Math.abs(media.currentTime * SECOND - this.#wanted) > 1_000_000) {
            media.currentTime = this.#wanted / SECOND;
            // Where the recording ends sooner than it says, there is no more to wait for.
            if (media.ended) this.#wanted = null;
            return;
        }
        this.#wanted = null;
        this.#tell();
    }

    #tell() {
        const { now } = this;
        for (const follower of this.#followers) follower(now);
    }

    #set(change: Partial<PlayerState>) {
        this.state = { ...this.state, ...change };
        for (const listener of this.#listeners) listener();
    }
}

export function usePlayer({ frameRate = 25, pauses }: { frameRate?: number; pauses?: Range[] } = {}) {
    const [player] = useState(() => new PlayerControl(pauses));
    useEffect(() => {
        player.frame = SECOND / frameRate;
    }, [player, frameRate]);
    return player;
}

export function usePlayerState(player: PlayerControl) {
    return useSyncExternalStore(player.subscribe, () => player.state);
}
