import { useMethod } from "../../../hooks/useMethod";
import { formatDate } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { Section } from "../../../kit/Section";

// What has happened to the piece. Nobody goes back to a version of it.
export function PieceHistory({ id }: { id: string }) {
    const history = useMethod(
        "store.history",
        { entity_type: "piece", entity_id: id },
        { changes: ["piece"] },
    );
    return (
        <Section title="Historial de cambios">
            <Loaded from={history} label="Cargando historial…">
                {(versions) => (
                    <ul className="archive-versions">
                        {versions.map(({ version, summary, created_at: moment }) => (
                            <li key={version}>
                                <span className="mono muted">v{version}</span>
                                <span>{summary}</span>
                                <span className="muted">{formatDate(moment, { time: true })}</span>
                            </li>
                        ))}
                    </ul>
                )}
            </Loaded>
        </Section>
    );
}
