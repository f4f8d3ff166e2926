// What the work gives, or nothing as soon as nobody waits for it any more. Then its failure is nobody's business either.
export function whileWanted<Answer>(signal: AbortSignal, work: Promise<Answer>) {
    return new Promise<Answer | undefined>((resolve, reject) => {
        if (signal.aborted) resolve(undefined);
        signal.addEventListener("abort", () => resolve(undefined));
        work.then(resolve, reject);
    });
}
