import type { IngestReport, RecordingSession } from "../../api/contracts";
import { Button } from "../../kit/Button";
import { count } from "../../kit/format";
import { Icon } from "../../kit/Icon";
import { Panel } from "../../kit/Page";
import type { PlayerControl } from "../../kit/playerControl";
import { trackKinds } from "../../labels/recording";
import { useClock } from "./clock";
import { damagedStretches } from "./damage";

type Props = {
    report: IngestReport;
    session: RecordingSession;
    // Now, whatever the report found then.
    missing: number;
    player: PlayerControl | null;
};

export function Damage({ report, session, missing, player }: Props) {
    const clock = useClock();
    const stretches = damagedStretches(report, session);
    if (stretches.length === 0)
        return (
            <Panel title="Originales">
                <p className="montaje__whole">
                    <Icon name="check" />{" "}
                    {count(report.segments_checked, "archivo comprobado", "archivos comprobados")} al procesar
                    la sesión: entonces no faltaba ni había cambiado nada.
                </p>
                <p className="montaje__whole" data-missing={missing > 0 || undefined}>
                    <Icon name={missing === 0 ? "check" : "triangle"} />{" "}
                    {missing === 0
                        ? "Ahora están todos en su carpeta, con su tamaño."
                        : `Ahora ${count(missing, "archivo no está", "archivos no están")} en su carpeta, o no ${missing === 1 ? "tiene" : "tienen"} su tamaño. No borres ninguna copia que tengas.`}
                </p>
                {session.incidents.map(({ wallclock, message, outcome }) => (
                    <p key={wallclock + message} className="montaje__whole" data-missing>
                        <Icon name="triangle" /> {message} {outcome}
                    </p>
                ))}
            </Panel>
        );
    return (
        <Panel
            title="Daños en los originales"
            description="Lo que no aparece aquí se puede usar. Si recuperas los archivos, vuelve a procesar la sesión."
        >
            <ul className="montaje__damage">
                {stretches.map(({ kind, problem, from, to, files }) => (
                    <li key={files[0]}>
                        <Icon name={trackKinds[kind].icon} />
                        <div>
                            <p>
                                {trackKinds[kind].label}, de {clock(from)} a {clock(to)}
                            </p>
                            <p className="muted" title={files.join("\n")}>
                                {problem} ({count(files.length, "archivo", "archivos")})
                            </p>
                        </div>
                        {player && (
                            <Button size="sm" variant="ghost" onClick={() => player.seek(from)}>
                                Ver<span className="sr-only"> {clock(from)}</span>
                            </Button>
                        )}
                    </li>
                ))}
            </ul>
        </Panel>
    );
}
