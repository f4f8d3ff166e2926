import { count, formatDate, formatDuration, formatLength, formatSize } from "../../kit/format";
import { Icon } from "../../kit/Icon";
import { type IconName, icons } from "../../kit/icons";
import { Keys } from "../../kit/Key";
import { Panel } from "../../kit/Page";
import { Terms } from "../../kit/Terms";

const colours = [
    "bg surface-sunken surface surface-active surface-raised surface-hover paper ink",
    "text muted faint border border-strong border-hover disabled-fill disabled-ink",
    "yellow yellow-strong yellow-pressed yellow-ink yellow-wash yellow-disabled on-yellow-disabled",
    "rec rec-fill rec-fill-hover ok review insufficient neutral warn-border block-bg",
].map((row) => row.split(" "));

const sizes = ["3xl", "2xl", "xl", "lg", "md", "sm", "xs", "2xs"];

const formats: [string, React.ReactNode][] = [
    ["Duración", formatDuration(61_500_000_000, { tenths: true })],
    ["Duración larga", formatDuration(5_025_000_000_000)],
    ["Tamaño", formatSize(4_812_334_080)],
    ["Fecha", formatDate("2026-03-01T09:05:00", { time: true })],
    ["Lectura", formatLength(125)],
    ["Cantidad", count(12_400, "palabra", "palabras")],
    ["Teclas", <Keys key="keys">Ctrl K</Keys>],
];

export function Foundations() {
    return (
        <>
            <Panel title="Colores">
                <div className="vm-stack">
                    {colours.map((row) => (
                        <div className="kit-grid" key={row[0]}>
                            {row.map((name) => (
                                <div className="kit-swatch" key={name}>
                                    <span style={{ background: `var(--${name})` }} />
                                    <code>{name}</code>
                                </div>
                            ))}
                        </div>
                    ))}
                </div>
            </Panel>
            <Panel title="Tipografía">
                {sizes.map((size) => (
                    <p key={size} style={{ fontSize: `var(--size-${size})` }}>
                        <code className="mono muted">{size}</code> La evidencia, contada con calma: 0,82 (IC
                        95 % 0,71–0,94) <strong>negrita</strong> <span className="mono">01:23.4</span>
                    </p>
                ))}
            </Panel>
            <Panel title="Iconos">
                <div className="kit-grid" style={{ "--column": "6rem" } as React.CSSProperties}>
                    {(Object.keys(icons) as IconName[]).map((name) => (
                        <span className="kit-icon" key={name}>
                            <span className="vm-row">
                                <Icon name={name} size={24} />
                                <Icon name={name} />
                            </span>
                            {name}
                        </span>
                    ))}
                </div>
            </Panel>
            <Panel title="Formatos y teclas">
                <Terms items={formats} />
            </Panel>
        </>
    );
}
