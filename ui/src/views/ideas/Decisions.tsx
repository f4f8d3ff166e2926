import { useState } from "react";
import { Button } from "../../kit/Button";
import { DateField } from "../../kit/DateField";
import { FormDialog } from "../../kit/Dialog";
import { addDays, today } from "../../kit/days";
import { Input } from "../../kit/Field";
import { replaceTexts } from "../../kit/fieldSteps";

type PostponeProps = {
    busy: boolean;
    onDecide: (until: string, reason?: string) => void;
    onClose: () => void;
};

export function Postpone({ busy, onDecide, onClose }: PostponeProps) {
    const [until, setUntil] = useState<string | null>(addDays(today(), 14));
    const [reason, setReason] = useState("");
    const isPast = until !== null && until < today();
    return (
        <FormDialog
            open
            title="Posponer idea"
            confirmLabel="Posponer"
            busy={busy}
            disabled={!until || isPast}
            onSubmit={() => until && onDecide(until, reason.trim() || undefined)}
            onClose={onClose}
        >
            <DateField
                label="Recordármela el"
                error={isPast && "Elige hoy o un día que esté por venir."}
                value={until}
                onChange={setUntil}
            />
            <Input
                label="Motivo (opcional)"
                value={reason}
                onChange={({ target }) => setReason(target.value)}
            />
        </FormDialog>
    );
}

const reasons = [
    "No encaja con mi audiencia",
    "Ya lo he tratado",
    "Evidencia insuficiente o dudosa",
    "Fuera de mi especialidad",
    "No me interesa ahora",
];

type DiscardProps = { busy: boolean; onDecide: (reason?: string) => void; onClose: () => void };

export function Discard({ busy, onDecide, onClose }: DiscardProps) {
    const [reason, setReason] = useState("");
    return (
        <FormDialog
            open
            title="Descartar idea"
            confirmLabel="Descartar"
            busy={busy}
            onSubmit={() => onDecide(reason.trim() || undefined)}
            onClose={onClose}
        >
            <p>
                El motivo ayuda al ranking local a proponerte menos ideas parecidas. Puedes deshacerlo
                después.
            </p>
            <div className="ideas-choices">
                {reasons.map((text) => (
                    <Button
                        key={text}
                        size="sm"
                        aria-pressed={reason === text}
                        onClick={() => replaceTexts(() => setReason(text))}
                    >
                        {text}
                    </Button>
                ))}
            </div>
            <Input label="Motivo" value={reason} onChange={({ target }) => setReason(target.value)} />
        </FormDialog>
    );
}
