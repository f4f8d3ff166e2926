import { expect, test } from "vitest";
import type { IngestReport, RecordingSession } from "../../api/contracts";
import { damagedStretches } from "./damage";

test("joins damaged neighbours of one track", () => {
    const segments = [0, 2, 4, 6].map((start) => ({
        file: `${start}.mkv`,
        start_ns: start,
        end_ns: start + 2,
    }));
    const session = { tracks: [{ kind: "CAMERA", dir: "camara", segments }] } as RecordingSession;
    const report = {
        segments_hash_mismatch: ["camara/0.mkv", "camara/2.mkv", "camara/6.mkv"],
        segments_unreadable: ["camara/2.mkv"],
        segments_missing: ["camara/4.mkv"],
    } as IngestReport;
    const found = damagedStretches(report, session).map(({ problem, from, to }) => [problem, from, to]);
    expect(found).toEqual([
        ["Ha cambiado, pero se puede usar", 0, 2],
        ["No se puede leer", 2, 4],
        ["Falta", 4, 6],
        ["Ha cambiado, pero se puede usar", 6, 8],
    ]);
});
