import { useState } from "react";
import type { ContrastCheck, PaletteScheme } from "../../../api/contracts";
import { isHexColor, parseHexColor } from "../../../features/slides/colours";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { useSettled } from "../../../hooks/useSettled";
import { Badge } from "../../../kit/Badge";
import { Button } from "../../../kit/Button";
import { CardChoice } from "../../../kit/CardChoice";
import { ColorField } from "../../../kit/ColorField";
import { Notice } from "../../../kit/Notice";
import { names } from "../../../kit/names";
import { Panel } from "../../../kit/Page";
import { Spinner } from "../../../kit/Progress";
import { Segmented } from "../../../kit/Segmented";
import { formatRatio, isSamePalette, roles } from "../palette";
import type { StepProps } from "./step";

const schemes: { value: PaletteScheme; label: string }[] = [
    { value: "LIGHT", label: "Fondo claro" },
    { value: "DARK", label: "Fondo oscuro" },
];

function schemeOf(background: string): PaletteScheme {
    const [red, green, blue] = parseHexColor(isHexColor(background) ? background : "#FFFFFF");
    return (299 * red + 587 * green + 114 * blue) / 1000 < 128 ? "DARK" : "LIGHT";
}

const shownInCards = ["background", "secondary", "primary", "accent", "text"] as const;

function Proposals({ kit, set }: StepProps) {
    // Found again after a visit elsewhere, as long as no palette was made of it.
    const [typed, setTyped] = useKept<string | null>("color de partida", null);
    const seed = typed ?? kit.seed_color ?? kit.palette.primary;
    const [scheme, setScheme] = useState(() => schemeOf(kit.palette.background));
    const settled = useSettled(seed, 120);
    const { data, error } = useMethod(
        "brand.proposals",
        { seed: settled },
        { changes: [], isFleeting: true },
    );
    const shown = data?.filter((proposal) => proposal.scheme === scheme);
    const chosen = shown?.find(({ palette }) => isSamePalette(palette, kit.palette));
    return (
        <Panel
            title="Tu color"
            description="Elige el color que te representa. A partir de él se calculan propuestas armónicas, siempre las mismas para el mismo color."
        >
            <div className="vm-stack">
                <div className="marca-seed">
                    <ColorField
                        label="Color de partida"
                        value={seed}
                        onChange={(colour) => setTyped(colour.toUpperCase())}
                    />
                    <Segmented
                        label="Fondo de las propuestas"
                        options={schemes}
                        value={scheme}
                        onChange={setScheme}
                    />
                </div>
                {error && (
                    <Notice
                        tone="warn"
                        title="No se han podido calcular las propuestas"
                        body={error.message}
                    />
                )}
                {shown ? (
                    <CardChoice
                        label="Paletas propuestas"
                        value={chosen?.id ?? null}
                        onChange={(id) => {
                            const proposal = shown.find((one) => one.id === id);
                            if (!proposal) return;
                            set({ palette: proposal.palette, seed_color: settled.toUpperCase() });
                            setTyped(null);
                        }}
                        choices={shown.map((proposal) => ({
                            value: proposal.id,
                            label: `${proposal.label}. ${proposal.description}`,
                            children: (
                                <>
                                    <span className="marca-strip">
                                        {shownInCards.map((key) => (
                                            <span key={key} style={{ background: proposal.palette[key] }} />
                                        ))}
                                    </span>
                                    <strong>{proposal.label}</strong>
                                    <span className="muted">{proposal.description}</span>
                                    {proposal.primary_adjusted && (
                                        <span className="muted">
                                            Tu color se ha ajustado a {proposal.palette.primary} para
                                            distinguirse del fondo (3:1).
                                        </span>
                                    )}
                                </>
                            ),
                        }))}
                    />
                ) : (
                    !error && <Spinner label="Calculando propuestas…" />
                )}
            </div>
        </Panel>
    );
}

function Check({ check, onFix }: { check: ContrastCheck; onFix: (colour: string) => void }) {
    const { label, usage, foreground, background, ratio, required, passes, fix } = check;
    const role = roles.find(({ token }) => token === fix?.token);
    return (
        <li className={names("marca-check", !passes && "marca-check--failing")} tabIndex={-1}>
            <span className="marca-pair" style={{ color: foreground, background }} aria-hidden>
                Aa
            </span>
            <span>
                <strong>{label}</strong>
                <span className="muted">{usage}</span>
            </span>
            <span className="marca-ratio">
                <strong>{formatRatio(ratio)}</strong>
                <span className="muted">mín. {formatRatio(required)}</span>
            </span>
            {passes ? (
                <Badge icon="check">Cumple</Badge>
            ) : (
                <Badge tone="warn" icon="triangle">
                    No llega
                </Badge>
            )}
            {fix && role && (
                <div className="marca-fix">
                    <span className="marca-swatch" style={{ background: fix.color }} aria-hidden />
                    <span>
                        Corrección propuesta: {role.label.toLowerCase()} {fix.color} ({formatRatio(fix.ratio)}
                        ).
                    </span>
                    <Button
                        decides
                        size="sm"
                        aria-label={`Aplicar corrección: ${label}`}
                        onClick={({ currentTarget }) => {
                            // The button goes with what it corrects.
                            currentTarget.closest("li")?.focus({ preventScroll: true });
                            onFix(fix.color);
                        }}
                    >
                        Aplicar corrección
                    </Button>
                </div>
            )}
        </li>
    );
}

export function Colour(props: StepProps) {
    const { kit, set, derived } = props;
    const setColour = (key: keyof typeof kit.palette, colour: string) =>
        set({ palette: { ...kit.palette, [key]: colour.toUpperCase() } });
    return (
        <>
            <Proposals {...props} />
            <Panel
                title="Paleta"
                description="Puedes ajustar cada color a mano. El contraste se vuelve a medir al instante."
            >
                <div className="marca-fields">
                    {roles.map(({ key, label, hint }) => (
                        <ColorField
                            key={key}
                            label={label}
                            hint={hint}
                            value={kit.palette[key]}
                            onChange={(colour) => setColour(key, colour)}
                        />
                    ))}
                </div>
            </Panel>
            {derived?.rec_warning && (
                <Notice title="Tu primario se parece al rojo de REC" body={derived.rec_warning} />
            )}
            <Panel
                title="Contraste medido (WCAG)"
                description="Se mide cada par de colores que tus contenidos usan de verdad. Mínimos: 4,5:1 en texto y 3:1 en elementos gráficos."
                flush
            >
                {derived ? (
                    <ul>
                        {derived.checks.map((check) => (
                            <Check
                                key={check.id}
                                check={check}
                                onFix={(colour) => {
                                    const role = roles.find(({ token }) => token === check.fix?.token);
                                    if (role) setColour(role.key, colour);
                                }}
                            />
                        ))}
                    </ul>
                ) : (
                    <Spinner label="Midiendo contraste…" />
                )}
            </Panel>
        </>
    );
}
