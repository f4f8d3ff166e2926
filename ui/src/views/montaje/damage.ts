import type { IngestReport, RecordingSession, TrackKind } from "../../api/contracts";

export type DamagedStretch = {
    kind: TrackKind;
    problem: string;
    from: number;
    to: number;
    files: string[];
};

// What was found damaged, with neighbours of one track and one problem joined: a lost folder is one line, not a
// thousand.
export function damagedStretches(report: IngestReport, { tracks }: RecordingSession): DamagedStretch[] {
    const problems = new Map<string, string>();
    for (const file of report.segments_hash_mismatch) problems.set(file, "Ha cambiado, pero se puede usar");
    for (const file of report.segments_short ?? []) problems.set(file, "Acaba antes de tiempo");
    for (const file of report.segments_unreadable) problems.set(file, "No se puede leer");
    for (const file of report.segments_missing) problems.set(file, "Falta");
    return tracks.flatMap(({ kind, dir, segments }) => {
        const stretches: DamagedStretch[] = [];
        const wholeTrack = problems.get(`${dir}/(flujo)`);
        if (wholeTrack)
            stretches.push({
                kind,
                problem: wholeTrack,
                from: segments[0]?.start_ns ?? 0,
                to: segments.at(-1)?.end_ns ?? 0,
                files: [`${dir}/(flujo)`],
            });
        let last: DamagedStretch | undefined;
        for (const { file, start_ns: from, end_ns: to } of segments) {
            const name = `${dir}/${file}`;
            const problem = problems.get(name);
            if (last && last.problem === problem) {
                last.to = to;
                last.files.push(name);
                continue;
            }
            last = problem ? { kind, problem, from, to, files: [name] } : undefined;
            if (last) stretches.push(last);
        }
        return stretches;
    });
}
