import { Link } from "react-router";
import type { ScriptSummary } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { Button } from "../../../kit/Button";
import { formatDate, formatLength } from "../../../kit/format";
import { oneStop } from "../../../kit/listStops";
import { Panel } from "../../../kit/Page";
import { addresses } from "../../../labels/addresses";
import { scriptStatuses } from "../../../labels/scripts";

export function Scripts({ scripts }: { scripts: ScriptSummary[] }) {
    const duplicate = useAction(async (id: string) => {
        await rpc("library.script_duplicate", { id });
        notify.ok("Guion duplicado como borrador");
    });
    return (
        <Panel title={`Guiones (${scripts.length})`} flush>
            {scripts.length === 0 && <p className="archive-note muted">Sin guiones en este proyecto.</p>}
            <ul ref={oneStop} className="vm-list archive-list">
                {scripts.map(
                    ({ id, title, status, notes_only: isNotes, estimated_seconds: length, ...script }) => (
                        <li key={id} className="vm-list__item">
                            <Link to={addresses.script(id)}>{title}</Link>
                            <span className="muted">{scriptStatuses[status]}</span>
                            <span className="muted">
                                {isNotes ? "solo notas" : formatLength(length, { aligned: true })}
                            </span>
                            <span className="muted">{formatDate(script.updated_at)}</span>
                            <Button
                                size="sm"
                                aria-label={`Duplicar «${title}»`}
                                disabled={duplicate.busy}
                                onClick={() => duplicate.run(id)}
                            >
                                Duplicar
                            </Button>
                        </li>
                    ),
                )}
            </ul>
        </Panel>
    );
}
