import { skipToken, useQueries, useQuery } from "@tanstack/react-query";
import { type Arguments, type MethodName, type Result, type RpcError, rpc } from "../api/rpc";
import type { Change } from "./queries";
import { readWhole } from "./wholeLists";

type Options<Name extends MethodName> = {
    // The kinds of stored records that the answer depends on, and "connection". One that the method itself changes
    // would have it asked without end.
    changes: Change[];
    // For a long list of records: the arguments that ask for some of them only. When these change, the others stay.
    some?: (ids: string[]) => Arguments<Name>;
    // Forgets the answer as soon as nobody shows it.
    isFleeting?: boolean;
};

const identity = (args: unknown) =>
    JSON.stringify(Object.entries(args ?? {}).filter(([name]) => name === "id" || name.endsWith("_id")));

// The answer of a method, asked again whenever something changes that it may depend on. Null instead of arguments
// means that it is not wanted yet. While a list is filtered or sorted anew, the last answer stays in its place; that of
// another record never does.
export function useMethod<Name extends MethodName>(
    name: Name,
    args: Arguments<Name> | null,
    { changes, some, isFleeting }: Options<Name>,
) {
    return useQuery<Result<Name>, RpcError>({
        queryKey: [name, args],
        queryFn: args === null ? skipToken : () => readWhole(name, args),
        placeholderData: (last, query) =>
            args !== null && identity(query?.queryKey[1]) === identity(args) ? last : undefined,
        // It is forgotten a moment after it has gone, and may be wanted anew before that.
        ...(isFleeting && { gcTime: 0, staleTime: 0 }),
        // Looking for what has changed in thousands of rows takes longer than drawing those in sight.
        structuralSharing: !some,
        meta: { changes, readSome: some && ((ids: string[]) => rpc(name, ...([some(ids)] as never))) },
    });
}

// The same, asked for each of several records. What isn't known yet is undefined.
export function useMethods<Name extends MethodName>(
    name: Name,
    all: Arguments<Name>[],
    { changes }: Pick<Options<Name>, "changes">,
): { data: Result<Name> | undefined; error: RpcError | null }[] {
    return useQueries({
        queries: all.map((args) => ({
            queryKey: [name, args],
            queryFn: () => readWhole(name, args),
            meta: { changes },
        })),
        combine: (results) =>
            results.map(({ data, error }) => ({
                data: data as Result<Name> | undefined,
                error: error as RpcError | null,
            })),
    });
}
