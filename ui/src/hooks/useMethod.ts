import { skipToken, useQuery } from "@tanstack/react-query";
import { type Arguments, type MethodName, type Result, type RpcError, rpc } from "../api/rpc";

type Options = {
    // The kinds of stored records that the answer depends on, and "connection". Without them every change counts.
    changes?: string[];
};

// The answer of a method, asked again whenever something changes that it may depend on. Null instead of arguments
// means that it is not wanted yet.
export function useMethod<Name extends MethodName>(
    name: Name,
    args: Arguments<Name> | null,
    { changes }: Options = {},
) {
    return useQuery<Result<Name>, RpcError>({
        queryKey: [name, args],
        queryFn: args === null ? skipToken : () => rpc(name, ...([args] as never)),
        meta: { changes },
    });
}
