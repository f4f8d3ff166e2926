import type { RpcError } from "../../../api/rpc";
import { Notice } from "../../../kit/Notice";

// Stays in the dialog, beside what was typed.
export function Failure({ error }: { error: RpcError | null }) {
    return error && <Notice tone="warn" title={error.message} recovery={error.recovery} />;
}
