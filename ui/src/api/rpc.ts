import { bridge, isInWebview, localUrl } from "./connection";
import type { AppError, Methods } from "./contracts";

export type MethodName = keyof Methods;
export type Arguments<Name extends MethodName> = Methods[Name]["args"];
export type Result<Name extends MethodName> = Methods[Name]["result"];

// Methods whose arguments may all be left out are called by their name alone.
export type CallArguments<Name extends MethodName> =
    Record<string, never> extends Arguments<Name> ? [args?: Arguments<Name>] : [args: Arguments<Name>];

type Reply = { ok: true; data: unknown } | { ok: false; error?: AppError };

const ASK_FOR_HELP = "si se repite, genera un informe en Ajustes › Diagnóstico.";

// What to do about failures of which the backend itself only knows that they happened.
const nextSteps: Record<string, string> = {
    "FFmpeg ha terminado con error.":
        "Es el programa que lee y escribe vídeo y sonido. Puede que un archivo esté dañado; lo que ya tenías no ha cambiado.",
    "Tesseract ha terminado con error.":
        "Es el programa que lee el texto de las imágenes. Revísalas tú, o vuelve a intentarlo.",
    "Se ha producido un error interno.": `Lo que ya estaba guardado sigue en su sitio. Vuelve a intentarlo y, ${ASK_FOR_HELP}`,
    "Error en la base de datos local.": `Este cambio no se ha guardado. Vuelve a intentarlo y, ${ASK_FOR_HELP}`,
    "Error de lectura o escritura en disco.":
        "Comprueba que el disco está conectado y que se puede escribir en él, y vuelve a intentarlo.",
    "No se ha encontrado el archivo o la carpeta.":
        "Puede que se haya movido o borrado, o que el disco en el que está no esté conectado.",
};

export const recoveryOf = ({ message, recovery }: AppError) => recovery ?? nextSteps[message] ?? null;

export class RpcError extends Error {
    override readonly name = "RpcError";
    readonly code: AppError["code"];
    readonly detail: string | null;
    readonly recovery: string | null;
    readonly retryable: boolean;
    // What puts it right, for a button. A permission is given for what had failed, which is then done again, unless the
    // picker was closed and gave null.
    readonly remedy: { label: string; run: () => Promise<unknown>; isPermission: boolean } | null;

    constructor(error: AppError) {
        super(error.message);
        this.code = error.code;
        this.detail = error.detail ?? null;
        this.recovery = recoveryOf(error);
        this.retryable = error.retryable;
        const { remedy } = error;
        // In a browser there is no picker for folders.
        const isOffered = remedy && (isInWebview || !remedy.method.startsWith("dialog."));
        this.remedy = isOffered
            ? {
                  label: remedy.label,
                  run: () => rpc(remedy.method as "library.piece_undelete", { id: remedy.id }),
                  isPermission: remedy.method === "dialog.pick_directory",
              }
            : null;
    }

    // What lies in the trash isn't.
    get isGone() {
        return this.code === "NOT_FOUND" && !this.remedy;
    }
}

// Of the page itself, in words for the user.
export function pageFailure(message: string, recovery?: string) {
    return new RpcError({ code: "INTERNAL", message, recovery, retryable: false });
}

function isAppError(failure: unknown): failure is AppError {
    return typeof failure === "object" && failure !== null && "code" in failure && "message" in failure;
}

export function toRpcError(failure: unknown): RpcError {
    if (failure instanceof RpcError) return failure;
    if (isAppError(failure) && !(failure instanceof Error)) return new RpcError(failure);
    return new RpcError({
        code: "INTERNAL",
        message: "No se ha podido completar la operación.",
        detail: failure instanceof Error ? failure.message : String(failure),
        retryable: false,
    });
}

async function postToServer(request: string) {
    const headers = { "content-type": "application/json" };
    try {
        const reply = await fetch(localUrl("rpc"), { method: "POST", headers, body: request });
        return await reply.text();
    } catch {
        throw new RpcError({
            code: "OFFLINE",
            message: "No hay conexión con el servidor local de desarrollo.",
            recovery: "Arráncalo con «./dev serve» y vuelve a abrir la página.",
            retryable: true,
        });
    }
}

function parseReply(text: string): Reply {
    try {
        return JSON.parse(text);
    } catch {
        throw new RpcError({
            code: "INTERNAL",
            message: "Respuesta no válida del servidor local.",
            retryable: false,
        });
    }
}

// Calls a method of the backend. Every failure is an RpcError.
export async function rpc<Name extends MethodName>(
    name: Name,
    ...[args]: CallArguments<Name>
): Promise<Result<Name>> {
    const request = JSON.stringify({ cmd: name, args: args ?? null });
    try {
        const reply = parseReply(await (bridge ? bridge.call(request) : postToServer(request)));
        if (!reply.ok) throw reply.error;
        return reply.data as Result<Name>;
    } catch (failure) {
        throw toRpcError(failure);
    }
}

// The folder that the user chooses in the system's own dialog. A browser has none; there its path is typed.
export async function pickDirectory() {
    return isInWebview ? rpc("dialog.pick_directory") : null;
}
