type Jumping = Pick<HTMLMediaElement, "currentTime" | "ended" | "pause" | "paused" | "play">;

// Shows another place of a recording.
export function jump(media: Jumping, seconds: number) {
    const rests = media.ended && media.paused;
    media.currentTime = seconds;
    if (!rests) return;
    // Once at its end, the program's window goes nowhere before it is told to play.
    media.play().catch(() => {});
    media.pause();
}
