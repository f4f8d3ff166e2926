import type { CheckOutcome, PreflightCheck } from "../../api/contracts";
import { Icon } from "../../kit/Icon";
import type { IconName } from "../../kit/icons";
import { Notice } from "../../kit/Notice";
import { useIsMuted } from "./useMeters";
import type { Session } from "./useSession";

// The gravest first.
const outcomes: Record<CheckOutcome, { rank: number; icon: IconName; label: string }> = {
    ERROR: { rank: 0, icon: "octagon", label: "Bloquea la grabación" },
    WARNING: { rank: 1, icon: "triangle", label: "Aviso" },
    OK: { rank: 2, icon: "check", label: "Correcto" },
    NOT_APPLICABLE: { rank: 3, icon: "minus", label: "No aplica" },
};

type Props = {
    checks: PreflightCheck[];
    // Something else is chosen now, of which nobody knows yet whether it works.
    areOld: boolean;
    session: Session;
};

// Of what the microphone gave then, only what is still true.
function stillTrue(checks: PreflightCheck[], isMuted: boolean | null) {
    const wasMuted = checks.some(({ id }) => id === "silence");
    if (isMuted === null || isMuted === wasMuted) return checks;
    return checks.filter(({ id }) => id !== "silence" && id !== "devices");
}

// What the preparation found.
export function Checks({ checks, areOld, session }: Props) {
    const held = stillTrue(checks, useIsMuted(session));
    if (held.length === 0) return null;
    const sorted = held.toSorted((a, b) => outcomes[a.outcome].rank - outcomes[b.outcome].rank);
    return (
        <>
            {sorted[0].outcome === "ERROR" && (
                <Notice
                    tone="block"
                    title="No se puede grabar todavía"
                    body="Corrige lo indicado abajo y vuelve a comprobar."
                />
            )}
            <ul className="plato-checks" aria-label="Comprobaciones">
                {sorted.map(({ id, label, outcome, message, recovery }) => (
                    <li
                        key={`${id} ${label} ${message}`}
                        data-outcome={areOld && outcome === "OK" ? undefined : outcome}
                    >
                        {areOld && outcome === "OK" ? (
                            <Icon name="history" label="Correcto antes del último cambio" />
                        ) : (
                            <Icon name={outcomes[outcome].icon} label={outcomes[outcome].label} />
                        )}
                        <div>
                            <strong>{label}</strong>
                            <p>{message}</p>
                            {recovery && <p>{recovery}</p>}
                        </div>
                    </li>
                ))}
            </ul>
        </>
    );
}
