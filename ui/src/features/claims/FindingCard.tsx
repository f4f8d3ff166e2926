import { type SyntheticEvent, useState } from "react";
import type { ReviewFinding } from "../../api/contracts";
import { insteadOf } from "../../hooks/merge";
import { useAction } from "../../hooks/useAction";
import { useDraft } from "../../hooks/useDraft";
import { Button } from "../../kit/Button";
import { TextArea } from "../../kit/Field";
import { takeFocus } from "../../kit/focus";
import { Icon } from "../../kit/Icon";
import { reviewSeverities } from "../../labels/review";
import { canBeDismissed } from "./claims";
import "./finding-card.css";

const SHORTEST_NOTE = 8;

type Props = {
    finding: ReviewFinding;
    // The claim or the piece in which it was found.
    owner: string;
    // With a note it is taken as resolved, without one it is open again.
    onResolve: (note: string | null) => Promise<unknown>;
};

// What the review has found in a claim or in a piece, and what somebody has said to it.
export function FindingCard({ finding, owner, onResolve }: Props) {
    const { rule, severity, message, suggestion, resolved, resolution_note: said } = finding;
    const { label, icon } = reviewSeverities[severity];
    const [isOpen, setIsOpen] = useState(false);
    // A new judgement brings the same finding under another id.
    const [note, setNote] = useDraft(`nota ${owner} ${rule} ${message}`, "");
    const resolve = useAction(async (text: string | null) => {
        await onResolve(text);
        setIsOpen(false);
        setNote(insteadOf(note, ""));
    });
    function submit(event: SyntheticEvent<HTMLElement>) {
        event.preventDefault();
        // The form goes; the button above it stays.
        event.currentTarget.closest("li")?.querySelector("button")?.focus();
        void resolve.run(note);
    }
    return (
        <li
            className="finding-card"
            data-entry={finding.id}
            tabIndex={-1}
            data-severity={severity}
            data-resolved={resolved || undefined}
        >
            <p>
                <span className="finding-card__severity">
                    <Icon name={resolved ? "check" : icon} size={14} /> {resolved ? "Resuelto" : label}
                </span>{" "}
                {message}
            </p>
            {!resolved && suggestion && <p className="muted">{suggestion}</p>}
            {resolved && said && <p className="muted">Tu nota: {said}</p>}
            {severity !== "INFO" && canBeDismissed(finding) && (
                <Button
                    size="sm"
                    busy={resolve.busy}
                    aria-expanded={resolved ? undefined : isOpen}
                    onClick={() => (resolved ? resolve.run(null) : setIsOpen(!isOpen))}
                >
                    {resolved ? "Reabrir" : "Dar por resuelto…"}
                </Button>
            )}
            {isOpen && !resolved && (
                <form className="vm-stack" onSubmit={submit}>
                    <TextArea
                        label="Por qué lo das por resuelto"
                        hint="Queda registrado. Ocho caracteres como mínimo."
                        rows={2}
                        ref={takeFocus}
                        value={note}
                        onChange={({ target }) => setNote(target.value)}
                    />
                    <div className="vm-row">
                        <Button
                            type="submit"
                            busy={resolve.busy}
                            disabled={[...note.trim()].length < SHORTEST_NOTE}
                        >
                            Dar por resuelto
                        </Button>
                    </div>
                </form>
            )}
        </li>
    );
}
