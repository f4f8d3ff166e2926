import type { RpcError } from "../../../api/rpc";
import { useAction } from "../../../hooks/useAction";
import { Button } from "../../../kit/Button";
import { Notice } from "../../../kit/Notice";

type Props = {
    error: RpcError | null;
    // Tries again what failed, once the user has put it right with a click.
    onMended?: () => unknown;
};

// Stays in the dialog, beside what was typed.
export function Failure({ error, onMended }: Props) {
    const remedy = error?.remedy;
    const mend = useAction(async () => {
        await remedy?.run();
        await onMended?.();
    });
    return (
        error && (
            <Notice
                tone="warn"
                title={error.message}
                recovery={error.recovery}
                action={
                    remedy && (
                        <Button busy={mend.busy} onClick={mend.run}>
                            {remedy.label}
                        </Button>
                    )
                }
            />
        )
    );
}
