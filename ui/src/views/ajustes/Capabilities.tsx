import type { Availability } from "../../api/contracts";
import { useMethod } from "../../hooks/useMethod";
import { Advice } from "../../kit/Advice";
import { Badge } from "../../kit/Badge";
import { formatSize } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { Panel } from "../../kit/Page";
import { Table } from "../../kit/Table";
import { Terms } from "../../kit/Terms";

const availabilities: Record<Availability, string> = {
    AVAILABLE: "Disponible",
    DEGRADED: "Con límites",
    UNTESTED: "Sin probar aquí",
    MISSING_REQUIREMENT: "Falta algo",
    UNSUPPORTED: "No disponible",
    EXPERIMENTAL: "Experimental",
};

const profiles = { BASICO: "Básico", ACELERADO: "Acelerado", PROFESIONAL: "Profesional" };

// What this installation can do on this computer.
export function Capabilities() {
    const platform = useMethod("app.platform", {}, { changes: [] });
    return (
        <Loaded from={platform} label="Comprobando este equipo…">
            {(report) => (
                <>
                    <Panel title="Este equipo" description={report.profile_note}>
                        <Terms
                            items={[
                                ["Perfil", profiles[report.profile]],
                                ["Sistema", report.os_version || report.os],
                                ["Procesador", `${report.cpu_cores} núcleos · ${report.arch}`],
                                ["Memoria", formatSize(report.ram_bytes)],
                            ]}
                        />
                    </Panel>
                    <Panel title="Qué funciona aquí" flush>
                        <Table columns={["Capacidad", "Estado", "Detalle"]}>
                            {report.capabilities.map(({ id, label, availability, note }, index) => (
                                // biome-ignore lint/suspicious/noArrayIndexKey: two components may describe one capability
                                <tr key={`${id} ${index}`}>
                                    <td>{label}</td>
                                    <td>
                                        <Badge tone={availability === "AVAILABLE" ? "neutral" : "outline"}>
                                            {availabilities[availability]}
                                        </Badge>
                                    </td>
                                    <td className="muted">
                                        <Advice>{note}</Advice>
                                    </td>
                                </tr>
                            ))}
                        </Table>
                    </Panel>
                </>
            )}
        </Loaded>
    );
}
