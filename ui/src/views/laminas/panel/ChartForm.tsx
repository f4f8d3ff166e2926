import { flushSync } from "react-dom";
import type { ChartKind } from "../../../api/contracts";
import { Button } from "../../../kit/Button";
import { Select } from "../../../kit/Field";
import { numberComplaint, readNumber, writeNumber } from "../../../kit/numbers";
import { ParsedField } from "../../../kit/ParsedField";
import { optionsOf } from "../../../labels/codes";
import { type FormOf, TextControl } from "./fields";
import { GridSize } from "./GridSize";
import { SourceLink } from "./sources";

const kinds: Record<ChartKind, string> = {
    BAR: "Barras",
    HORIZONTAL_BAR: "Barras horizontales",
    LINE: "Líneas",
};

const MOST_CATEGORIES = 24;
const MOST_SERIES = 6;

// What stands in a cell that has no value.
const GAP = Number.NaN;

function Data({ content: { categories, series }, change }: FormOf<"CHART">) {
    if (categories.length === 0 && series.length === 0)
        return (
            <Button
                icon="plus"
                onClick={() => {
                    flushSync(() =>
                        change("Empezar los datos", {
                            categories: [""],
                            series: [{ name: "", values: [null] }],
                        }),
                    );
                    // The button has gone, and the focus with it.
                    document.querySelector<HTMLElement>(".panel-data input")?.focus();
                }}
            >
                Empezar a introducir datos
            </Button>
        );
    const setSeries = (label: string, at: number, fields: Partial<(typeof series)[number]>, place: string) =>
        change(label, { series: series.with(at, { ...series[at], ...fields }) }, place);
    return (
        <>
            <div className="panel-scroll">
                <table className="panel-data">
                    <thead>
                        <tr>
                            <td>Serie \ Categoría</td>
                            {categories.map((name, index) => (
                                // biome-ignore lint/suspicious/noArrayIndexKey: a category is its place
                                <td key={index}>
                                    <TextControl
                                        label={`Categoría ${index + 1}`}
                                        hideLabel
                                        value={name}
                                        onChange={(next) =>
                                            change(
                                                "Escribir categoría",
                                                { categories: categories.with(index, next) },
                                                `categoría ${index}`,
                                            )
                                        }
                                    />
                                </td>
                            ))}
                        </tr>
                    </thead>
                    <tbody>
                        {series.map(({ name, values }, at) => (
                            // biome-ignore lint/suspicious/noArrayIndexKey: a series is its place
                            <tr key={at}>
                                <td>
                                    <TextControl
                                        label={`Nombre de la serie ${at + 1}`}
                                        hideLabel
                                        value={name}
                                        onChange={(next) =>
                                            setSeries("Escribir serie", at, { name: next }, `serie ${at}`)
                                        }
                                    />
                                </td>
                                {values.map((value, index) => (
                                    // biome-ignore lint/suspicious/noArrayIndexKey: a value is its place
                                    <td key={index}>
                                        <ParsedField
                                            label={`Valor de la serie ${at + 1} en la categoría ${index + 1}`}
                                            hideLabel
                                            complaint={numberComplaint}
                                            value={value ?? GAP}
                                            format={(number) =>
                                                Number.isNaN(number) ? "" : writeNumber(number)
                                            }
                                            parse={(text) => (text ? readNumber(text) : GAP)}
                                            onChange={(number) =>
                                                setSeries(
                                                    "Escribir valor",
                                                    at,
                                                    {
                                                        values: values.with(
                                                            index,
                                                            Number.isNaN(number) ? null : number,
                                                        ),
                                                    },
                                                    `valor ${at} ${index}`,
                                                )
                                            }
                                        />
                                    </td>
                                ))}
                            </tr>
                        ))}
                    </tbody>
                </table>
            </div>
            <GridSize
                limit={`Un gráfico admite ${MOST_CATEGORIES} categorías y ${MOST_SERIES} series.`}
                sides={[
                    {
                        name: "Categoría",
                        canAdd: categories.length < MOST_CATEGORIES,
                        canRemove: categories.length > 1,
                        add: () =>
                            change("Añadir categoría", {
                                categories: [...categories, ""],
                                series: series.map((one) => ({ ...one, values: [...one.values, null] })),
                            }),
                        remove: () =>
                            change("Quitar categoría", {
                                categories: categories.slice(0, -1),
                                series: series.map((one) => ({ ...one, values: one.values.slice(0, -1) })),
                            }),
                    },
                    {
                        name: "Serie",
                        canAdd: series.length < MOST_SERIES,
                        canRemove: series.length > 1,
                        add: () =>
                            change("Añadir serie", {
                                series: [...series, { name: "", values: categories.map(() => null) }],
                            }),
                        remove: () => change("Quitar serie", { series: series.slice(0, -1) }),
                    },
                ]}
            />
        </>
    );
}

export function ChartForm(props: FormOf<"CHART">) {
    const { content, change } = props;
    return (
        <>
            <TextControl
                label="Título del gráfico"
                value={content.title}
                onChange={(title) => change("Escribir título del gráfico", { title }, "título")}
            />
            <Select
                label="Tipo de gráfico"
                options={optionsOf(kinds)}
                value={content.chart}
                onChange={({ target }) =>
                    change("Cambiar tipo de gráfico", { chart: target.value as ChartKind })
                }
            />
            <fieldset className="vm-stack">
                <legend>Datos</legend>
                <p className="muted">
                    Solo se dibuja lo que introduzcas aquí. Una celda vacía es un dato ausente: no se rellena
                    ni se interpola.
                </p>
                <Data {...props} />
            </fieldset>
            <TextControl
                label="Unidad"
                placeholder="%, personas, mmHg…"
                value={content.unit}
                onChange={(unit) => change("Escribir unidad", { unit }, "unidad")}
            />
            <TextControl
                label="Procedencia de los datos"
                placeholder="Estudio, registro propio, tabla 2 de…"
                hint="Obligatoria para exportar. Se muestra bajo el gráfico."
                value={content.data_source_note}
                onChange={(note) => change("Escribir procedencia", { data_source_note: note }, "procedencia")}
            />
            <SourceLink
                id={content.source_id}
                onChange={(source) => change("Enlazar fuente", { source_id: source })}
            />
        </>
    );
}
