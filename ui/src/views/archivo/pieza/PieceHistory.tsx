import { useMethod } from "../../../hooks/useMethod";
import { formatDate } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { Section } from "../../../kit/Section";
import { labelOf } from "../../../labels/codes";
import { workflowStatuses } from "../../../labels/pieces";

// Where a step of the piece was stored by its code, it is told by its name.
const readable = (summary: string) =>
    summary.replace(/^Estado: (\w+)$/, (_, status) => `Estado: ${labelOf(workflowStatuses, status)}`);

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
                                <span>{readable(summary)}</span>
                                <span className="muted">{formatDate(moment, { time: true })}</span>
                            </li>
                        ))}
                    </ul>
                )}
            </Loaded>
        </Section>
    );
}
