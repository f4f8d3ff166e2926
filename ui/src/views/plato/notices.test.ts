import { beforeEach, expect, test } from "vitest";
import type { RecordingSession, RecoveryReport, SessionState } from "../../api/contracts";
import { useNotices } from "../../hooks/notify";
import { tellRecovered, tellStopped } from "./notices";

beforeEach(() => useNotices.setState({ items: [] }));

let lastId = 0;
const session = (state: SessionState, incidents: object[] = []) =>
    ({ id: `${++lastId}`, state, incidents }) as RecordingSession;
const recovery: RecoveryReport = {
    session: session("READY_TO_EDIT"),
    segments_verified: 4,
    segments_recovered: 1,
    segments_damaged: [],
    unreadable_files: [],
    recovered_ms: 65_000,
    orphan_process_stopped: false,
};
const told = () => useNotices.getState().items.map(({ tone, title, body }) => `${tone}: ${title}. ${body}`);

test("a success is told only where there was one", () => {
    for (const state of ["READY_TO_EDIT", "RECOVERABLE", "FAILED"] as const) tellStopped(session(state));
    tellStopped(session("READY_TO_EDIT", [{}]));
    expect(told().map((text) => text.split(".")[0])).toEqual([
        "ok: Sesión cerrada y comprobada",
        "warn: La sesión se ha cerrado con partes sin comprobar",
        "warn: La sesión se ha cerrado sin nada que montar",
        "warn: Sesión cerrada con incidentes",
    ]);
});

test("what was said of a take goes when it is recovered", () => {
    const unchecked = session("RECOVERABLE");
    tellStopped(unchecked);
    tellRecovered({ ...recovery, session: { ...unchecked, state: "READY_TO_EDIT" } });
    expect(told()).toHaveLength(1);
});

test("a recovery says what it could not save", () => {
    tellRecovered(recovery);
    tellRecovered({ ...recovery, segments_damaged: ["camara/r01_000003.mkv"], unreadable_files: ["a", "b"] });
    tellRecovered({ ...recovery, session: session("FAILED") });
    expect(told()).toEqual([
        "ok: Sesión recuperada. Grabado: 1 min 5 s. Ningún original se ha modificado.",
        "warn: Sesión recuperada en parte. Grabado: 1 min 5 s. No se ha podido usar: 1 archivo dañado y 2 archivos ilegibles. Ningún original se ha modificado.",
        "warn: No se ha podido recuperar la sesión. Grabado: 1 min 5 s. Ningún original se ha modificado.",
    ]);
});
