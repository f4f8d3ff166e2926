import type { Job, JobResults, JobState } from "../api/contracts";
import { count } from "../kit/format";

export const jobStates: Record<JobState, string> = {
    QUEUED: "En cola",
    RUNNING: "En curso",
    SUCCEEDED: "Terminado",
    FAILED: "Con error",
    CANCELLED: "Cancelado",
    INTERRUPTED: "Interrumpido",
};

const some = (number: number, one: string, several: string) =>
    number > 0 ? [count(number, one, several)] : [];

// Of work that goes on without one of its parts.
const gaps: { [Kind in keyof JobResults]?: (result: JobResults[Kind]) => string[] } = {
    "media.pipeline": ({ steps }) =>
        steps
            .filter(({ state }) => state !== "DONE")
            .map(({ label, state }) => `«${label}» ${state === "WARNING" ? "con avisos" : "sin hacer"}`),
    "media.ingest": ({ passed }) => (passed ? [] : ["archivos originales dañados o perdidos"]),
    "library.backup": ({ missing }) =>
        some(
            missing.length,
            "carpeta que no estaba entera en disco",
            "carpetas que no estaban enteras en disco",
        ),
    "library.project_fetch": ({ conflicts, incomplete }) => [
        ...some(
            conflicts.length,
            "archivo que ya estaba y es distinto",
            "archivos que ya estaban y son distintos",
        ),
        ...some(
            incomplete,
            "grabación a la que le faltan archivos",
            "grabaciones a las que les faltan archivos",
        ),
    ],
    "library.ideas_refresh": ({ offline, feeds_failed: failed }) =>
        offline ? ["sin conexión"] : some(failed, "búsqueda sin respuesta", "búsquedas sin respuesta"),
    "library.novelties_refresh": ({ offline, failed, rate_limited: refused }) =>
        offline
            ? ["sin conexión"]
            : some(failed + refused, "búsqueda sin respuesta", "búsquedas sin respuesta"),
    "evidence.revalidate_all": ({ partial, offline }) =>
        some(partial + offline, "fuente sin comprobar del todo", "fuentes sin comprobar del todo"),
    "evidence.guardian_check": ({ partial, offline, refused, not_found: unknown }) =>
        some(
            partial + offline + refused + unknown,
            "vigilancia sin comprobar del todo",
            "vigilancias sin comprobar del todo",
        ),
};

// What a job has ended without.
export function gapsOf({ kind, state, result }: Pick<Job, "kind" | "state" | "result">): string[] {
    const find = gaps[kind as keyof JobResults] as ((result: unknown) => string[]) | undefined;
    return state === "SUCCEEDED" && result && find ? find(result) : [];
}
