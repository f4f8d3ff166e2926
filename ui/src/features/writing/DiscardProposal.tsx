import { Button } from "../../kit/Button";
import { focusNextEntry } from "../../kit/focus";

// Gives up one of several proposals; the focus goes on to the next.
export function DiscardProposal({ onDiscard }: { onDiscard: () => void }) {
    return (
        <Button
            decides
            size="sm"
            variant="ghost"
            onClick={({ currentTarget }) => {
                focusNextEntry(currentTarget);
                onDiscard();
            }}
        >
            Descartar
        </Button>
    );
}
