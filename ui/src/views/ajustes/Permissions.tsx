import type { ConsentDecision } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { formatDate } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { Notice } from "../../kit/Notice";
import { Panel } from "../../kit/Page";
import { Table } from "../../kit/Table";
import { aiTasks } from "../../labels/ai";
import { labelOf } from "../../labels/codes";

type Props = { permission: ConsentDecision };

function Permission({ permission }: Props) {
    const { id, task, project_id: project, destination_host: host, decided_at: since } = permission;
    const revoke = useAction(async () => {
        await rpc("ai.consent_revoke", { id });
        notify.ok("Autorización revocada", "Vellamor volverá a pedirte permiso antes de esos envíos.");
    });
    return (
        <tr>
            <td>{task === "*" ? "Todas las tareas" : labelOf(aiTasks, task)}</td>
            <td>{project ? "Un proyecto" : "Todos los proyectos"}</td>
            <td className="mono">{host}</td>
            <td>{formatDate(since, { time: true })}</td>
            <td>
                <Button decides size="sm" busy={revoke.busy} onClick={revoke.run}>
                    Revocar
                </Button>
            </td>
        </tr>
    );
}

// What may leave without a question.
export function Permissions() {
    const given = useMethod("ai.consents", {}, { changes: ["consent", "project"] });
    return (
        <Panel
            flush
            title="Permisos de envío a la nube"
            description="Las tareas que has autorizado «siempre» en un proyecto. Aun así, si un texto parece contener datos de un paciente, Vellamor te avisa antes de enviarlo."
        >
            <Loaded from={given} label="Cargando autorizaciones…">
                {(permissions) =>
                    permissions.length === 0 ? (
                        <Notice
                            title="No hay permisos permanentes"
                            body="Vellamor te pedirá permiso antes de enviar cada texto a una IA, y te lo enseñará."
                        />
                    ) : (
                        <Table
                            columns={[
                                "Tarea",
                                "Alcance",
                                "Destino",
                                "Desde",
                                <span key="actions" className="sr-only">
                                    Acciones
                                </span>,
                            ]}
                        >
                            {permissions.map((permission) => (
                                <Permission key={permission.id} permission={permission} />
                            ))}
                        </Table>
                    )
                }
            </Loaded>
        </Panel>
    );
}
