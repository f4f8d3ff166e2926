import { type ReactNode, useState } from "react";
import { Button } from "./Button";
import { Notice } from "./Notice";
import { Spinner } from "./Progress";

type Failure = {
    message: string;
    recovery?: string | null;
    // What puts it right.
    remedy?: { label: string; run: () => Promise<unknown> } | null;
};

type Props<Data> = {
    // What useMethod gives.
    from: { data: Data | undefined; error: Failure | null; refetch: () => unknown };
    label: string;
    children: (data: Data) => ReactNode;
};

// Shows data once it is there; until then that it is awaited. When it did not come, or could not be read anew, it
// says why and offers to put it right, or to ask again.
export function Loaded<Data>({ from, label, children }: Props<Data>) {
    const [unmended, setUnmended] = useState<Failure | null>(null);
    const error = from.error && (unmended ?? from.error);
    const remedy = from.error?.remedy;
    const mend = async (run: () => Promise<unknown>) => {
        setUnmended(null);
        try {
            await run();
        } catch (failure) {
            setUnmended(failure as Failure);
        }
        from.refetch();
    };
    return (
        <>
            {error && (
                <Notice
                    tone="warn"
                    title={error.message}
                    recovery={error.recovery}
                    action={
                        remedy ? (
                            <Button size="sm" icon="history" onClick={() => mend(remedy.run)}>
                                {remedy.label}
                            </Button>
                        ) : (
                            <Button size="sm" icon="refresh" onClick={() => from.refetch()}>
                                Reintentar
                            </Button>
                        )
                    }
                />
            )}
            {from.data !== undefined ? children(from.data) : !from.error && <Spinner label={label} />}
        </>
    );
}
