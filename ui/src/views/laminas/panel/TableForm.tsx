import { Switch } from "../../../kit/Toggle";
import { type FormOf, TextControl } from "./fields";
import { GridSize } from "./GridSize";

const MOST_CELLS = 400;
const MOST_COLUMNS = 8;

export function TableForm({ content: { rows, header, caption }, change }: FormOf<"TABLE">) {
    const columns = Math.max(1, rows[0]?.length ?? 0);
    const cells = rows.length * columns;
    return (
        <>
            <fieldset
                className="panel-grid"
                style={{ gridTemplateColumns: `repeat(${columns}, minmax(5rem, 1fr))` }}
            >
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
            <GridSize
                limit={`Una tabla admite ${MOST_COLUMNS} columnas y ${MOST_CELLS} celdas.`}
                sides={[
                    {
                        name: "Fila",
                        canAdd: cells + columns <= MOST_CELLS,
                        canRemove: rows.length > 1,
                        add: () => change("Añadir fila", { rows: [...rows, Array(columns).fill("")] }),
                        remove: () => change("Quitar fila", { rows: rows.slice(0, -1) }),
                    },
                    {
                        name: "Columna",
                        canAdd: columns < MOST_COLUMNS && cells + rows.length <= MOST_CELLS,
                        canRemove: columns > 1,
                        add: () => change("Añadir columna", { rows: rows.map((row) => [...row, ""]) }),
                        remove: () => change("Quitar columna", { rows: rows.map((row) => row.slice(0, -1)) }),
                    },
                ]}
            />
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
