import { useState } from "react";
import type { PrivacyFinding } from "../../api/contracts";
import { Checked } from "../../kit/Checked";
import { count } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { Notice } from "../../kit/Notice";
import { FindingList } from "./FindingList";
import { isCriticalPending, isPending, type Subject, useFindings } from "./findings";

const disclaimer =
    "La comprobación es automática: puede pasar por alto datos personales o marcar texto que no lo es. No garantiza el anonimato; revisa siempre el contenido antes de compartirlo.";

function pendingNotes(pending: number) {
    if (pending === 0) return "Todos los hallazgos están revisados.";
    return pending === 1
        ? "1 aviso pendiente de revisar (no bloquea)."
        : `${pending} avisos pendientes de revisar (no bloquean).`;
}

// What still had to be decided when it was opened comes first. A decision moves nothing.
function useOpenFirst(findings: PrivacyFinding[]) {
    const [decided] = useState(
        () => new Set(findings.filter((finding) => !isPending(finding)).map(({ id }) => id)),
    );
    return findings.toSorted((one, other) => Number(decided.has(one.id)) - Number(decided.has(other.id)));
}

type ListProps = React.ComponentProps<typeof FindingList>;

const OpenFirst = ({ findings, ...rest }: ListProps) => (
    <FindingList findings={useOpenFirst(findings)} {...rest} />
);

type Props = Subject & {
    // Where it is said already what the findings stand in the way of.
    isExplained?: boolean;
    wayTo?: (finding: PrivacyFinding) => (() => void) | null;
    // Where it stands, when that isn't a text which one can see.
    placeOf?: (finding: PrivacyFinding) => string | undefined;
    // What belongs to it, and nobody has searched.
    unseen?: string[];
    // Where nothing was found, if something was found beside it: "en lo que se dice".
    where?: string;
};

// The personal data that was found in something, each with what the user says about it.
export function FindingsPanel({ isExplained, wayTo, placeOf, unseen = [], where, ...subject }: Props) {
    const stored = useFindings(subject);
    return (
        <Loaded from={stored} label="Buscando posibles datos personales…">
            {(findings) => {
                if (findings.length === 0)
                    return (
                        <Checked
                            title={["No se han detectado datos personales", where].filter(Boolean).join(" ")}
                            unseen={unseen}
                            body={disclaimer}
                        />
                    );
                const critical = findings.filter(isCriticalPending).length;
                return (
                    <div className="findings">
                        {isExplained ? null : critical > 0 ? (
                            <Notice
                                tone="block"
                                title={`${count(critical, "posible dato personal", "posibles datos personales")} en este contenido`}
                                body="Mientras sigan pendientes, Vellamor te avisará antes de enviar este contenido a la nube. Corrige el contenido o indica en cada uno qué es."
                            />
                        ) : (
                            <p>{pendingNotes(findings.filter(isPending).length)}</p>
                        )}
                        <OpenFirst
                            findings={findings}
                            wayTo={wayTo}
                            placeOf={placeOf}
                            canAcceptRisk={subject.subject_type !== "ai_request"}
                        />
                        <p className="findings-disclaimer">{disclaimer}</p>
                    </div>
                );
            }}
        </Loaded>
    );
}
