import { type ComponentType, useEffect, useRef } from "react";
import type { BrandKit, BrandState } from "../../api/contracts";
import { useCommands } from "../../hooks/commands";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useKept } from "../../hooks/useKept";
import { useStable } from "../../hooks/useStable";
import { Badge } from "../../kit/Badge";
import { Button } from "../../kit/Button";
import { replaceTexts } from "../../kit/fieldSteps";
import { focusHeading, settleField } from "../../kit/focus";
import { Icon } from "../../kit/Icon";
import { Notice } from "../../kit/Notice";
import { Page } from "../../kit/Page";
import { Spinner } from "../../kit/Progress";
import { Segmented } from "../../kit/Segmented";
import { TabPanel, Tabs } from "../../kit/Tabs";
import { tooltip } from "../../kit/Tooltip";
import { FieldsOf } from "../../kit/unread";
import { commands } from "./commands";
import { type SampleName, Samples } from "./samples/Samples";
import { Colour } from "./steps/Colour";
import { Fonts } from "./steps/Fonts";
import { Logo } from "./steps/Logo";
import { Name } from "./steps/Name";
import { Save } from "./steps/Save";
import { Styles } from "./steps/Styles";
import type { StepProps } from "./steps/step";
import { Versions } from "./steps/Versions";
import { type Brand, useBrand, useDerivation } from "./useBrand";
import "./marca.css";

type Step = {
    value: string;
    label: string;
    intro: string;
    sample: SampleName;
    Body: ComponentType<StepProps>;
};

const steps: Step[] = [
    {
        value: "nombre",
        label: "Nombre y lema",
        intro: "Empieza por cómo firmas. Es lo que verá tu audiencia en cada pieza.",
        sample: "post",
        Body: Name,
    },
    {
        value: "color",
        label: "Color",
        intro: "Elige un color y parte de una paleta armónica. El contraste se mide en cada par que se usa.",
        sample: "slides",
        Body: Colour,
    },
    {
        value: "tipografia",
        label: "Tipografías",
        intro: "Una para titulares y otra para texto. Las parejas propuestas se incrustan sin problemas de licencia.",
        sample: "slides",
        Body: Fonts,
    },
    {
        value: "logotipo",
        label: "Logotipo",
        intro: "Genera un monograma con tus iniciales o importa tu logotipo con su licencia.",
        sample: "logo",
        Body: Logo,
    },
    {
        value: "estilos",
        label: "Vídeo y láminas",
        intro: "Subtítulos, rótulo inferior, zona segura y plantilla de lámina salen de tu paleta y tus tipografías.",
        sample: "video",
        Body: Styles,
    },
    {
        value: "guardar",
        label: "Guardar y exportar",
        intro: "Guarda para aplicar la marca a tus contenidos y exporta la hoja de marca.",
        sample: "slides",
        Body: Save,
    },
];

type Mode = "guiado" | "libre";

const modes: { value: Mode; label: string }[] = [
    { value: "guiado", label: "Recorrido guiado" },
    { value: "libre", label: "Edición libre" },
];

function Saving({ brand, state, canSave }: { brand: Brand; state: BrandState; canSave: boolean }) {
    const { form, undo, restore } = brand;
    const status = useRef<HTMLSpanElement>(null);
    // A brand that the profile no longer has can be applied again as it is.
    const isDirty = form.isChanged || !state.saved || state.profile_differs;
    const save = useAction(async () => {
        settleField();
        // The key works at any time, but only a change makes a new version.
        if (!isDirty && !form.isChanged) return;
        await form.save();
        // The button has nothing left to do.
        if (document.activeElement === document.body) status.current?.focus();
        notify.ok(
            "Marca guardada",
            "Se aplica desde ahora a los mazos nuevos de Láminas y a las exportaciones de Montaje.",
        );
    });
    const isBusy = save.busy || undo.busy || restore.busy;
    const bound = useCommands(commands, { save: canSave && !isBusy && save.run });
    return (
        <>
            <span ref={status} role="status" className="marca-state" tabIndex={-1}>
                <Badge tone={form.isChanged || !state.saved ? "accent" : "neutral"}>
                    {!state.saved
                        ? "Sin guardar todavía"
                        : form.isChanged
                          ? "Cambios sin guardar"
                          : `Guardada · revisión ${state.revision}`}
                </Badge>
            </span>
            <Button
                decides
                disabled={!form.isChanged || isBusy}
                onClick={() => {
                    status.current?.focus();
                    void replaceTexts(form.discard);
                }}
            >
                Descartar cambios
            </Button>
            <Button
                variant="primary"
                busy={isBusy}
                disabled={!isDirty || !canSave}
                {...tooltip(bound.save.label, "Ctrl S")}
                onClick={() => save.run()}
            >
                Guardar marca
            </Button>
        </>
    );
}

type WayProps = { step: Step; go: (value: string) => void };

function Way({ step, go }: WayProps) {
    const at = steps.indexOf(step);
    return (
        <nav aria-label="Pasos">
            <ol className="marca-way">
                {steps.map(({ value, label }, index) => (
                    <li key={value}>
                        <button
                            type="button"
                            aria-current={index === at ? "step" : undefined}
                            onClick={() => go(value)}
                        >
                            {index < at ? <Icon name="check" /> : <span>{index + 1}</span>}
                            {label}
                        </button>
                    </li>
                ))}
            </ol>
        </nav>
    );
}

function Onwards({ step, go }: WayProps) {
    const at = steps.indexOf(step);
    const [before, next] = [steps[at - 1], steps[at + 1]];
    return (
        <div className="marca-onwards">
            <Button icon="arrowLeft" disabled={!before} onClick={() => before && go(before.value)}>
                {before?.label ?? "Anterior"}
            </Button>
            <Button
                variant={next ? "primary" : undefined}
                disabled={!next}
                onClick={() => next && go(next.value)}
            >
                {next ? `Siguiente: ${next.label}` : "Último paso"}
            </Button>
        </div>
    );
}

function Working({ brand, state, kit }: { brand: Brand; state: BrandState; kit: BrandKit }) {
    const [mode, setMode] = useKept<Mode>("modo", state.saved ? "libre" : "guiado");
    const [chosen, setChosen] = useKept("paso", steps[0].value);
    const step = steps.find(({ value }) => value === chosen) ?? steps[0];
    const { derived, error } = useDerivation(kit);
    const { set } = useStable({ set: brand.form.set });
    const body = useRef<HTMLDivElement>(null);
    // Each step and its sample begin at the top.
    // biome-ignore lint/correctness/useExhaustiveDependencies: another step
    useEffect(() => {
        for (const column of body.current?.children ?? []) column.scrollTop = 0;
        // The buttons that lead onwards are at the end of each step.
        if (document.activeElement?.closest(".marca-onwards")) focusHeading(body.current);
    }, [step]);

    const content = (
        <div className="marca-body">
            {error && (
                <Notice
                    tone="warn"
                    title={error.message}
                    recovery={error.recovery ?? "Corrige el valor para seguir viendo la vista previa."}
                />
            )}
            <FieldsOf value="marca">
                <step.Body kit={kit} set={set} state={state} derived={derived} brand={brand} />
            </FieldsOf>
        </div>
    );
    return (
        <Page
            flush
            title="Marca"
            description={
                <span className="marca-lead">
                    Tu identidad para todos tus contenidos: nombre, colores, tipografías, logotipo y estilos
                    de vídeo y lámina.
                </span>
            }
            actions={<Saving brand={brand} state={state} canSave={!error} />}
        >
            <div className="marca" ref={body}>
                <div className="marca-step">
                    <Segmented label="Modo de trabajo" options={modes} value={mode} onChange={setMode} />
                    {mode === "guiado" ? (
                        <>
                            <Way step={step} go={setChosen} />
                            <header>
                                <p className="muted">
                                    Paso {steps.indexOf(step) + 1} de {steps.length}
                                </p>
                                <h2>{step.label}</h2>
                                <p>{step.intro}</p>
                            </header>
                            {content}
                            <Onwards step={step} go={setChosen} />
                        </>
                    ) : (
                        <>
                            <Tabs
                                label="Secciones de la marca"
                                idPrefix="marca"
                                tabs={steps}
                                value={step.value}
                                onChange={setChosen}
                            />
                            <TabPanel idPrefix="marca" value={step.value}>
                                {content}
                            </TabPanel>
                        </>
                    )}
                </div>
                <section className="marca-samples" aria-label="Vista previa">
                    <header>
                        <h2>Vista previa</h2>
                        <p className="vm-field__hint">
                            Tus colores y tipografías se ven aquí y en tus contenidos. La interfaz de Vellamor
                            no cambia.
                        </p>
                    </header>
                    <Samples derived={derived} state={state} first={step.sample} />
                </section>
            </div>
        </Page>
    );
}

export default function Marca() {
    const brand = useBrand();
    const { data: state, error } = brand.stored;
    const kit = brand.form.value;
    if (state && kit) return <Working brand={brand} state={state} kit={kit} />;
    return (
        <Page title="Marca">
            {error ? (
                <div className="vm-stack">
                    <Notice
                        tone="warn"
                        title={error.message}
                        recovery={
                            error.recovery ??
                            "Vuelve a abrir esta pantalla. Si persiste, revisa el diagnóstico en Ajustes."
                        }
                    />
                    <Versions brand={brand} isDamaged />
                </div>
            ) : (
                <Spinner label="Cargando tu marca…" />
            )}
        </Page>
    );
}
