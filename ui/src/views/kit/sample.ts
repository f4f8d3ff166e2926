const RATE = 8_000;

// Half a minute of sound with a short tone every second, as a recording to try players with.
export function makeRecording(seconds = 30) {
    const samples = new Int16Array(seconds * RATE);
    for (let index = 0; index < samples.length; index++) {
        const second = Math.floor(index / RATE);
        const isTone = index % RATE < RATE * (0.1 + 0.05 * (second % 5));
        samples[index] = isTone ? 12_000 * Math.sin((2 * Math.PI * (440 + 20 * second) * index) / RATE) : 0;
    }
    const header = new DataView(new ArrayBuffer(44));
    const text = (at: number, letters: string) => {
        for (const [index, letter] of [...letters].entries())
            header.setUint8(at + index, letter.charCodeAt(0));
    };
    text(0, "RIFF");
    header.setUint32(4, 36 + samples.byteLength, true);
    text(8, "WAVEfmt ");
    header.setUint32(16, 16, true);
    header.setUint16(20, 1, true);
    header.setUint16(22, 1, true);
    header.setUint32(24, RATE, true);
    header.setUint32(28, RATE * 2, true);
    header.setUint16(32, 2, true);
    header.setUint16(34, 16, true);
    text(36, "data");
    header.setUint32(40, samples.byteLength, true);

    const bucket = RATE * 0.04;
    const peaks = Array.from({ length: samples.length / bucket }, (_, index) =>
        samples
            .subarray(index * bucket, (index + 1) * bucket)
            .reduce((most, one) => Math.max(most, Math.abs(one)), 0),
    ).map((peak) => Math.floor(peak / 128.5));
    return { url: URL.createObjectURL(new Blob([header, samples], { type: "audio/wav" })), peaks };
}
