import type { Derivatives, EditDecisionList } from "../../../api/contracts";
import { copyUrl } from "./copyUrl";
import { darknessAt, keyOf, type Need, needsAt, type PictureStretch, type Plan, planOf } from "./plan";
import { Reel } from "./Reel";

const SECOND = 1_000_000_000;
const MILLISECOND = 1_000_000;
// A picture that is further away from the sound is brought back to it.
const TOGETHER = 25 * MILLISECOND;
const APART = 400 * MILLISECOND;
const SOON = 700 * MILLISECOND;
// For how many milliseconds it goes on as it is, once it plays.
const CALM = 1000;

// What is to be seen at a moment.
export type Moment = {
    list: EditDecisionList;
    plan: Plan;
    time: number;
    pictureOf: (stretch: PictureStretch) => HTMLVideoElement | null;
};

// What is heard, or else what moves.
function clockOf(needs: Need[]) {
    return needs.find(({ moves }) => moves);
}

// Plays a piece out of the light copies of its recording as if it were one file: a media element for the kit's
// PlayerControl. While one element plays, another stands on the first picture after the next cut, and there they change
// places. What is heard is the clock.
export class PieceMedia extends EventTarget {
    // Called whenever there is another picture.
    onPicture: ((moment: Moment) => void) | null = null;
    #plan: Plan = planOf({ tracks: [], duration_ns: 0 }, null);
    #list: EditDecisionList | null = null;
    #copies: Derivatives | null = null;
    readonly #reels = new Map<string, Reel[]>();
    // The reels in use, by what they are needed for.
    #taken = new Map<string, Reel>();
    // Those of them that have had a picture there.
    readonly #begun = new Set<string>();
    #time = 0;
    // Where the picture is, which is elsewhere while something is dragged.
    #shown = 0;
    #peeked: number | null = null;
    // The number of the frame that was painted last.
    #painted: number | null = null;
    #isLoading = false;
    #isSeeking = false;
    #isPlaying = false;
    #speed = 1;
    #isMuted = false;
    #frame = 0;
    #lastTick = 0;

    get currentTime() {
        return this.#time / SECOND;
    }

    set currentTime(seconds) {
        this.#time = Math.min(Math.max(0, Math.round(seconds * SECOND)), this.#plan.duration);
        this.#isSeeking = true;
        this.#request();
    }

    // Shows another moment, and leaves the place where it plays.
    peek(time: number | null) {
        this.#peeked = time;
        this.#request();
    }

    get duration() {
        return this.#plan.duration / SECOND;
    }

    get readyState() {
        return this.#plan.duration > 0 ? 4 : 0;
    }

    get paused() {
        return !this.#isPlaying;
    }

    get ended() {
        return this.#time >= this.#plan.duration;
    }

    get muted() {
        return this.#isMuted;
    }

    set muted(isMuted) {
        this.#isMuted = isMuted;
        this.#tell("volumechange");
        this.#request();
    }

    get playbackRate() {
        return this.#speed;
    }

    set playbackRate(speed) {
        // Elements don't change their speed at the same moment, but start together.
        if (speed !== this.#speed && this.#isPlaying) this.#isSeeking = true;
        this.#speed = speed;
    }

    setList(list: EditDecisionList) {
        this.#list = list;
        this.#replan();
    }

    setCopies(copies: Derivatives | null) {
        if (copies?.built_at !== this.#copies?.built_at) this.#closeReels();
        this.#copies = copies;
        this.#replan();
    }

    async play() {
        if (this.#isPlaying) return;
        this.#isPlaying = true;
        this.#lastTick = performance.now();
        this.#tell("play");
        this.#request();
    }

    pause() {
        if (!this.#isPlaying) return;
        this.#isPlaying = false;
        this.#tell("pause");
        this.#request();
    }

    // Paints the same moment once more.
    repaint() {
        this.#painted = null;
        this.#request();
    }

    // Stops, and gives back what it holds.
    rest() {
        this.pause();
        cancelAnimationFrame(this.#frame);
        this.#frame = 0;
        this.#closeReels();
    }

    #closeReels() {
        for (const reels of this.#reels.values()) for (const reel of reels) reel.close();
        this.#reels.clear();
        this.#taken.clear();
        this.#begun.clear();
    }

    #replan() {
        if (!this.#list) return;
        const before = this.#plan.duration;
        this.#plan = planOf(this.#list, this.#copies);
        this.#painted = null;
        if (this.#time > this.#plan.duration) this.#time = this.#plan.duration;
        if (before === 0 && this.#plan.duration > 0) this.#tell("loadedmetadata");
        else if (before !== this.#plan.duration) this.#tell("durationchange");
        this.#request();
    }

    #tell(type: string) {
        this.dispatchEvent(new Event(type));
    }

    #request() {
        this.#frame ||= requestAnimationFrame(this.#tick);
    }

    // In a window that nobody sees there are no frames, but the sound goes on to the next cut.
    #wake() {
        if (!document.hidden || !this.#isPlaying) return this.#request();
        cancelAnimationFrame(this.#frame);
        this.#tick(performance.now());
    }

    #tick = (wall: number) => {
        this.#frame = 0;
        if (this.#isPlaying && !this.#isSeeking) this.#advance(wall);
        this.#lastTick = wall;
        // One picture after the other, and then the newest that is wanted.
        if (this.#isPlaying || !this.#isLoading) this.#shown = this.#wanted;
        const needs = needsAt(this.#plan, this.#shown);
        this.#arrange(needs, wall);
        for (const { key } of needs) if (this.#taken.get(key)?.isReady) this.#begun.add(key);
        // While it plays, a picture that is late is better than none.
        const isThere = ({ key }: Need) =>
            this.#isPlaying && !this.#isSeeking ? this.#begun.has(key) : this.#taken.get(key)?.isReady;
        this.#isLoading = !needs.every(isThere);
        if (!this.#isLoading) this.#show();
        if (this.#isPlaying) this.#request();
    };

    // The last picture stays after the end.
    get #wanted() {
        const time = this.#isPlaying ? this.#time : (this.#peeked ?? this.#time);
        return Math.max(0, Math.min(time, this.#plan.duration - MILLISECOND));
    }

    #show() {
        this.#paint();
        if (this.#shown !== this.#wanted) return this.#request();
        if (!this.#isSeeking || this.#peeked !== null) return;
        this.#isSeeking = false;
        this.#tell("seeked");
    }

    #advance(wall: number) {
        const clock = clockOf(needsAt(this.#plan, this.#time));
        const reel = clock && this.#taken.get(clock.key);
        if (!clock || reel?.hasFailed) this.#time += (wall - this.#lastTick) * this.#speed * MILLISECOND;
        else if (reel?.isReady) this.#time = Math.max(this.#time, reel.time(wall) - clock.offset);
        if (this.#time < this.#plan.duration) return;
        this.#time = this.#plan.duration;
        this.pause();
        this.#tell("timeupdate");
    }

    // Gives every need a reel, and gets those ready that come next.
    #arrange(needs: Need[], wall: number) {
        const coming = this.#coming(new Set(needs.map(({ key }) => key)));
        for (const [key, reel] of this.#taken) {
            if (coming.has(key) || needs.some((need) => need.key === key)) continue;
            reel.hear(0);
            reel.stop();
            this.#taken.delete(key);
            this.#begun.delete(key);
        }
        const clock = clockOf(needs);
        for (const need of needs) {
            // The others begin with the clock.
            const mayRun = need === clock || !clock || this.#taken.get(clock.key)?.isReady;
            const known = this.#taken.get(need.key);
            const role = { mayRun: Boolean(known && mayRun), isClock: need === clock };
            this.#follow(known ?? this.#take(need), need, role, wall);
        }
        for (const [need, start] of coming.values())
            this.#prepare(this.#taken.get(need.key) ?? this.#take(need), need, start - this.#time);
    }

    // What begins next, and what follows so soon that it couldn't be prepared later.
    #coming(present: Set<string>) {
        const coming = new Map<string, [Need, start: number]>();
        if (!this.#isPlaying || this.#isSeeking) return coming;
        const starts = this.#plan.starts.filter((start) => start > this.#time);
        for (const start of starts.filter((one) => one < starts[0] + SOON))
            for (const need of needsAt(this.#plan, start))
                if (!present.has(need.key) && !coming.has(need.key)) coming.set(need.key, [need, start]);
        return coming;
    }

    #take({ key, path }: Need) {
        const reels = this.#reels.get(path) ?? [];
        const inUse = new Set(this.#taken.values());
        let reel = reels.find((one) => !inUse.has(one));
        if (!reel) {
            reel = new Reel(copyUrl(path, this.#copies), () => this.#wake());
            this.#reels.set(path, [...reels, reel]);
        }
        this.#taken.set(key, reel);
        return reel;
    }

    #prepare(reel: Reel, need: Need, remaining: number) {
        reel.hear(0);
        if (need.moves && remaining < Reel.delay * MILLISECOND * this.#speed) reel.run(this.#speed);
        else reel.stand(need.time);
    }

    #follow(
        reel: Reel,
        need: Need,
        { mayRun, isClock }: { mayRun: boolean; isClock: boolean },
        wall: number,
    ) {
        const { volume, time, moves } = need;
        const isHeard = this.#isPlaying && !this.#isMuted && !this.#isSeeking;
        reel.hear(isHeard ? volume * (1 - darknessAt(this.#plan, this.#time)) : 0);
        if (!this.#isPlaying || this.#isSeeking) return reel.stand(time);
        if (!mayRun) return reel.stand(time);
        if (!moves) return reel.stand(time, APART);
        // As long as whoever watches would have to wait.
        const late = (time - reel.time(wall)) / this.#speed;
        if (isClock) return Math.abs(late) > APART ? reel.stand(time) : reel.run(this.#speed);
        // Brought back to where the clock will be by then, it waits there.
        const meet = () => reel.stand(time + 1.5 * Reel.jump * MILLISECOND * this.#speed);
        if (late > 2 * APART || (reel.isRunning && late < -APART)) return meet();
        if (!reel.isRunning) return late < -Reel.delay * MILLISECOND ? undefined : reel.run(this.#speed);
        if (Reel.stopsToChangeSpeed) {
            // A busy machine would else show nothing but jumps.
            if (wall - reel.since < CALM) return;
            if (late < -TOGETHER) return reel.stop();
            return late > 2 * TOGETHER ? meet() : undefined;
        }
        const correction =
            Math.abs(late) < TOGETHER ? 0 : Math.sign(late) * (Math.abs(late) < APART / 2 ? 0.2 : 0.5);
        reel.run(this.#speed * (1 + correction));
    }

    #paint() {
        if (!this.#list) return;
        // The screen shows twice as many frames as most pieces have.
        const frame = Math.floor((this.#shown * this.#list.fps) / SECOND + 0.01);
        if (this.#isPlaying && frame === this.#painted) return;
        this.#painted = frame;
        this.onPicture?.({
            list: this.#list,
            plan: this.#plan,
            time: this.#shown,
            pictureOf: (stretch) => {
                const reel = this.#taken.get(keyOf(stretch));
                return reel && !reel.hasFailed ? reel.element : null;
            },
        });
    }
}
