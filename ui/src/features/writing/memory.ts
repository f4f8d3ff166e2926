import type { EditorialMemoryFeedbackArgs } from "../../api/contracts";
import { rpc } from "../../api/rpc";

// Tells the editorial memory what became of a proposal. Nobody waits for it, and no work depends on it.
export function tellMemory(decision: EditorialMemoryFeedbackArgs) {
    void rpc("editorial.memory_feedback", decision).catch(() => {});
}
