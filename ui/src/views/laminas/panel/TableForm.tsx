import { Button } from "../../../kit/Button";
import { Switch } from "../../../kit/Toggle";
import { type FormOf, TextControl } from "./fields";

const MOST_CELLS = 400;
const MOST_COLUMNS = 8;

export function TableForm({ content: { rows, header, caption }, change }: FormOf<"TABLE">) {
    const columns = Math.max(1, rows[0]?.length ?? 0);
    const cells = rows.length * columns;
    const canAddRow = cells + columns <= MOST_CELLS;
    const canAddColumn = columns < MOST_COLUMNS && cells + rows.length <= MOST_CELLS;
    return (
        <>
            <fieldset className="panel-grid" style={{ "--columns": columns } as React.CSSProperties}>
                <legend>
                    Celdas ({rows.length} × {columns})
                </legend>
                {rows.flatMap((row, at) =>
                    row.map((text, column) => (
                        <TextControl
                            // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its place
                            key={`${at} ${column}`}
                            label={`Fila ${at + 1}, columna ${column + 1}${header && at === 0 ? " (cabecera)" : ""}`}
                            hideLabel
                            lines={1}
                            value={text}
                            onChange={(next) =>
                                change(
                                    "Escribir celda",
                                    { rows: rows.with(at, row.with(column, next)) },
                                    `celda ${at} ${column}`,
                                )
                            }
                        />
                    )),
                )}
            </fieldset>
            <div className="vm-row">
                <Button
                    size="sm"
                    icon="plus"
                    disabled={!canAddRow}
                    onClick={() => change("Añadir fila", { rows: [...rows, Array(columns).fill("")] })}
                >
                    Fila
                </Button>
                <Button
                    size="sm"
                    icon="plus"
                    disabled={!canAddColumn}
                    onClick={() => change("Añadir columna", { rows: rows.map((row) => [...row, ""]) })}
                >
                    Columna
                </Button>
                <Button
                    size="sm"
                    icon="minus"
                    aria-label="Quitar la última fila"
                    disabled={rows.length < 2}
                    onClick={() => change("Quitar fila", { rows: rows.slice(0, -1) })}
                >
                    Fila
                </Button>
                <Button
                    size="sm"
                    icon="minus"
                    aria-label="Quitar la última columna"
                    disabled={columns < 2}
                    onClick={() => change("Quitar columna", { rows: rows.map((row) => row.slice(0, -1)) })}
                >
                    Columna
                </Button>
            </div>
            {!(canAddRow && canAddColumn) && (
                <p className="muted">
                    Una tabla admite {MOST_COLUMNS} columnas y {MOST_CELLS} celdas.
                </p>
            )}
            <Switch
                label="La primera fila es cabecera"
                checked={header}
                onCheckedChange={(next) => change("Cabecera de la tabla", { header: next })}
            />
            <TextControl
                label="Pie de tabla"
                value={caption}
                onChange={(next) => change("Escribir pie de tabla", { caption: next }, "pie")}
            />
        </>
    );
}
