import { PlayerControl } from "../../../kit/playerControl";
import { PieceMedia } from "./PieceMedia";

// Plays a piece. While it stands, it stands on a whole frame, so that cuts lie there too.
export class PiecePlayer extends PlayerControl {
    readonly media = new PieceMedia();

    constructor() {
        super();
        this.attach(this.media);
    }

    override get now() {
        return this.state.isPlaying ? super.now : this.#onFrame(super.now, Math.floor);
    }

    protected override get last() {
        return this.state.duration;
    }

    override seek(time: number) {
        super.seek(this.state.isPlaying ? time : this.#onFrame(time, Math.round));
    }

    override step(frames: number) {
        this.pause();
        this.seek(this.now + frames * this.frame);
    }

    #onFrame(time: number, round: (frames: number) => number) {
        const last = Math.floor(this.state.duration / this.frame + 0.01);
        const frames = round(time / this.frame + (round === Math.floor ? 0.01 : 0));
        return Math.round(Math.min(Math.max(0, frames), last) * this.frame);
    }
}
