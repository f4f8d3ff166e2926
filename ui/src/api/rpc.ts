import type { Methods } from "./contracts";

export type MethodName = keyof Methods;

export async function rpc<Name extends MethodName>(
    name: Name,
    args: Methods[Name]["args"],
): Promise<Methods[Name]["result"]> {
    const reply = await fetch("/rpc", { method: "POST", body: JSON.stringify({ cmd: name, args }) });
    return reply.json();
}
