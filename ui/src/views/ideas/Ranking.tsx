import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { Select } from "../../kit/Field";
import { formatDate } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { Notice } from "../../kit/Notice";
import { Panel } from "../../kit/Page";
import { Table } from "../../kit/Table";
import { Switch } from "../../kit/Toggle";
import { useFilters, useLines } from "./shared";

const NEUTRAL = 0.05;

const decimals = (value: number, digits: number) =>
    value.toLocaleString("es-ES", { minimumFractionDigits: digits, maximumFractionDigits: digits });

const effectOf = (weight: number) =>
    Math.abs(weight) < NEUTRAL ? "Neutro" : weight > 0 ? "Sube estas ideas" : "Baja estas ideas";

export function Ranking() {
    const [{ line }, setFilters] = useFilters();
    const lines = useLines() ?? [];
    const args = { line_id: line || undefined };
    const state = useMethod("library.ranking_state", args, { changes: ["idea"] });
    const change = useAction(async (work: () => Promise<unknown>, done: string) => {
        await work();
        await state.refetch();
        notify.ok(done);
    });
    return (
        <div className="ideas-scroll">
            <Loaded from={state} label="Leyendo el aprendizaje…">
                {({ enabled, reset_at: reset, events_used: events, half_life_days: days, weights, note }) => (
                    <>
                        <Notice
                            title="Un ranking que puedes leer"
                            body={`La relevancia es una suma de aportaciones con nombre. «Aprender» significa que los rasgos de las ideas que aceptas suman y los de las que descartas o pospones restan. ${note}`}
                        />
                        <Panel title="Aprendizaje">
                            <div className="vm-stack">
                                <Select
                                    label="Línea editorial"
                                    options={[{ value: "", label: "Todas las líneas" }, ...lines]}
                                    value={line}
                                    onChange={({ target }) =>
                                        setFilters((last) => ({ ...last, line: target.value }))
                                    }
                                />
                                <Switch
                                    label="Usar mis decisiones para ordenar las ideas"
                                    description="Desactivado, las ideas se ordenan solo con reglas fijas (actualidad, palabras clave de la línea, tu prioridad y avisos de la fuente)."
                                    disabled={change.busy}
                                    checked={enabled}
                                    onCheckedChange={(wanted) =>
                                        change.run(
                                            () => rpc("library.ranking_set_enabled", { enabled: wanted }),
                                            wanted ? "Aprendizaje activado" : "Aprendizaje desactivado",
                                        )
                                    }
                                />
                                <div className="vm-row">
                                    <Button
                                        disabled={!enabled || change.busy}
                                        onClick={() =>
                                            change.run(
                                                () => rpc("library.ranking_reset", args),
                                                "Aprendizaje reiniciado",
                                            )
                                        }
                                    >
                                        {`Reiniciar aprendizaje${line ? " de esta línea" : ""}`}
                                    </Button>
                                    {reset && (
                                        <Button
                                            variant="ghost"
                                            disabled={change.busy}
                                            onClick={() =>
                                                change.run(
                                                    () => rpc("library.ranking_restore", args),
                                                    "Señales anteriores recuperadas",
                                                )
                                            }
                                        >
                                            {`Deshacer el reinicio del ${formatDate(reset)}`}
                                        </Button>
                                    )}
                                </div>
                                <p className="muted">
                                    Señales en uso: {events}. Vida media de cada señal: {days} días.
                                </p>
                                {weights.length === 0 ? (
                                    <p>
                                        {enabled
                                            ? "Aún no hay nada aprendido. Acepta, pospón o descarta ideas y aquí verás qué rasgos pesan y cuánto."
                                            : "El aprendizaje está desactivado."}
                                    </p>
                                ) : (
                                    <Table columns={["Rasgo", "Peso", "A favor", "En contra", "Efecto"]}>
                                        {weights.map(({ feature, label, weight, positive, negative }) => (
                                            <tr key={feature}>
                                                <td>{label}</td>
                                                <td className="mono">{decimals(weight, 2)}</td>
                                                <td className="mono">{decimals(positive, 1)}</td>
                                                <td className="mono">{decimals(negative, 1)}</td>
                                                <td>{effectOf(weight)}</td>
                                            </tr>
                                        ))}
                                    </Table>
                                )}
                            </div>
                        </Panel>
                    </>
                )}
            </Loaded>
        </div>
    );
}
