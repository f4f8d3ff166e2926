import type { ReactNode } from "react";
import { Button } from "./Button";
import { Notice } from "./Notice";
import { Spinner } from "./Progress";

type Failure = { message: string; recovery?: string | null };

type Props<Data> = {
    // What useMethod gives.
    from: { data: Data | undefined; error: Failure | null; refetch: () => unknown };
    label: string;
    children: (data: Data) => ReactNode;
};

// Shows data once it is there; until then that it is awaited. When it did not come, or could not be read anew, it
// says why and offers to ask again.
export function Loaded<Data>({ from, label, children }: Props<Data>) {
    return (
        <>
            {from.error && (
                <Notice
                    tone="warn"
                    title={from.error.message}
                    recovery={from.error.recovery}
                    action={
                        <Button size="sm" icon="refresh" onClick={() => from.refetch()}>
                            Reintentar
                        </Button>
                    }
                />
            )}
            {from.data !== undefined ? children(from.data) : !from.error && <Spinner label={label} />}
        </>
    );
}
