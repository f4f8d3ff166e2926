const MILLISECOND = 1_000_000;

export type Sound = {
    // From 0 to 255, one for every bucket.
    peaks: ArrayLike<number>;
    bucketMs: number;
};

type Box = { x: number; y: number; width: number; height: number; least: number };

// How loud a stretch of a recording is, one line for every pixel of the box, in the colour that is set.
export function paintPeaks(
    context: CanvasRenderingContext2D,
    { x: left, y: top, width, height, least }: Box,
    { peaks, bucketMs, from, to }: Sound & { from: number; to: number },
) {
    const bucket = bucketMs * MILLISECOND;
    for (let x = 0; x < width; x++) {
        const first = Math.floor((from + ((to - from) * x) / width) / bucket);
        const last = Math.max(first + 1, Math.ceil((from + ((to - from) * (x + 1)) / width) / bucket));
        let peak = 0;
        for (let index = Math.max(0, first); index < Math.min(last, peaks.length); index++)
            peak = Math.max(peak, peaks[index]);
        const size = Math.max(least, (peak / 255) * height);
        if (first < peaks.length) context.fillRect(left + x, top + (height - size) / 2, 1, size);
    }
}
