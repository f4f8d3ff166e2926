import type { RpcError } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { Button } from "../../kit/Button";

// For what can't be opened because it lies in the trash. Once it is back, whoever looks for it hears of it.
export function Mend({ error: { remedy } }: { error: RpcError }) {
    const mend = useAction(async () => remedy?.run());
    return (
        remedy && (
            <Button variant="primary" icon="history" busy={mend.busy} onClick={mend.run}>
                {remedy.label}
            </Button>
        )
    );
}
