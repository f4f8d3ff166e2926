import { type ComponentProps, type ReactNode, useEffect, useRef, useState } from "react";
import { Link, useNavigate } from "react-router";
import type { AreasState } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { FocusAreasEditor, useAreas } from "../../features/areas/FocusAreasEditor";
import { saverOf } from "../../hooks/saver";
import { useAction } from "../../hooks/useAction";
import { useKept } from "../../hooks/useKept";
import { useSavedText } from "../../hooks/useSavedText";
import { Button, buttonClass } from "../../kit/Button";
import { Input } from "../../kit/Field";
import { focusHeading } from "../../kit/focus";
import { Loaded } from "../../kit/Loaded";
import { Empty, Page } from "../../kit/Page";
import { viewAddress } from "../../labels/addresses";
import { TranscriptionStep } from "./TranscriptionStep";
import "./bienvenida.css";

const HOME = "/";
const OCCUPATION = "ocupación";
const steps = ["Tú y tus áreas", "Cómo transcribir"];

function Welcome(parts: Pick<ComponentProps<typeof Page>, "actions" | "footer" | "children">) {
    return (
        <Page
            title="Te damos la bienvenida a Vellamor"
            description="Tres pasos para dejar tu estudio a punto. Ninguno es obligatorio y nada es definitivo: las áreas se cambian después en Novedades y lo demás en Ajustes."
            {...parts}
        />
    );
}

function useOccupation({ occupation }: AreasState) {
    return useSavedText(OCCUPATION, occupation, async (text) => {
        if (text.trim() !== occupation) await rpc("library.occupation_set", { occupation: text });
    });
}

function AboutYou({ occupation }: { occupation: ReturnType<typeof useOccupation> }) {
    return (
        <section className="vm-stack" aria-labelledby="tu-y-tus-areas">
            <div>
                <h2 id="tu-y-tus-areas">{steps[0]}</h2>
                <p className="muted">
                    Con esto Vellamor sabe qué buscar por ti: artículos y guías recientes de tus áreas, para
                    convertirlos en publicaciones, carruseles, guiones o vídeos. Las búsquedas se hacen desde
                    tu equipo y siempre puedes ver y cambiar la consulta exacta.
                </p>
            </div>
            <h3>¿A qué te dedicas?</h3>
            <Input
                label="Tu profesión, con tus palabras"
                hint="Orienta el tono de tus textos. No se usa para buscar nada."
                maxLength={200}
                {...occupation}
            />
            <h3>¿Sobre qué áreas quieres divulgar?</h3>
            <FocusAreasEditor />
        </section>
    );
}

function StepList({ current }: { current: number }) {
    return (
        <ol className="welcome-steps" aria-label="Pasos de la bienvenida">
            {steps.map((step, index) => (
                <li key={step} aria-current={index === current ? "step" : undefined}>
                    <span aria-hidden>{index + 1}</span> {step}
                </li>
            ))}
        </ol>
    );
}

type WizardProps = { state: AreasState; actions: ReactNode; onDone: () => Promise<unknown> };

function Wizard({ state, actions, onDone }: WizardProps) {
    const [step, setStep] = useKept("paso", 0);
    const occupation = useOccupation(state);
    const body = useRef<HTMLDivElement>(null);
    const shown = useRef(step);
    useEffect(() => {
        if (shown.current !== step) focusHeading(body.current);
        shown.current = step;
    }, [step]);
    const finish = useAction(async () => {
        await onDone();
        setStep(0);
    });
    const goOn = useAction(async () => {
        await saverOf(OCCUPATION).flush();
        setStep(1);
    });
    return (
        <Welcome
            actions={actions}
            footer={
                <>
                    {step > 0 && <Button onClick={() => setStep(step - 1)}>Atrás</Button>}
                    {step === 0 ? (
                        <Button key="on" variant="primary" busy={goOn.busy} onClick={goOn.run}>
                            Continuar
                        </Button>
                    ) : (
                        <Button key="skip" busy={finish.busy} onClick={finish.run}>
                            Saltar este paso
                        </Button>
                    )}
                    <p className="muted">
                        Paso {step + 1} de {steps.length}. Lo que cambies aquí queda guardado al momento. Las
                        áreas se editan después en <Link to={viewAddress("novedades")}>Novedades</Link>,
                        pestaña «Mis áreas».
                    </p>
                </>
            }
        >
            <div className="vm-stack welcome" ref={body}>
                <StepList current={step} />
                {step === 0 ? (
                    <AboutYou occupation={occupation} />
                ) : (
                    <TranscriptionStep onDone={finish.run} />
                )}
            </div>
        </Welcome>
    );
}

function Done({ hasAreas }: { hasAreas: boolean }) {
    return (
        <div ref={focusHeading}>
            <Empty
                icon="check"
                title="Todo listo"
                body={
                    hasAreas
                        ? "Tus áreas ya tienen estrategias de búsqueda. En Novedades verás lo que traen, separado en artículos y guías, y desde ahí puedes crear una idea, una publicación, un carrusel o un guion."
                        : "No has añadido áreas todavía. Puedes hacerlo cuando quieras desde Novedades o desde tu perfil."
                }
                action={
                    <>
                        <Link className={buttonClass({ variant: "primary" })} to={viewAddress("novedades")}>
                            {hasAreas ? "Ver las novedades de mis áreas" : "Ir a Novedades"}
                        </Link>
                        <Link className={buttonClass()} to={HOME}>
                            Ir a Inicio
                        </Link>
                    </>
                }
            />
        </div>
    );
}

export default function Bienvenida() {
    const navigate = useNavigate();
    const areas = useAreas();
    const [isDone, setDone] = useState(false);
    const skip = useAction(async () => {
        await rpc("library.onboarding_complete", { skipped: true });
        navigate(HOME);
    });
    async function finish() {
        await rpc("library.onboarding_complete", { skipped: false });
        setDone(true);
    }
    if (isDone)
        return (
            <Welcome>
                <Done hasAreas={Boolean(areas.data?.areas.length)} />
            </Welcome>
        );
    const leave = areas.data?.onboarding_completed_at ? (
        <Link className={buttonClass()} to={HOME}>
            Volver a Inicio
        </Link>
    ) : (
        <Button busy={skip.busy} onClick={skip.run}>
            Saltar la bienvenida
        </Button>
    );
    if (areas.data) return <Wizard state={areas.data} actions={leave} onDone={finish} />;
    return (
        <Welcome actions={leave}>
            <Loaded from={areas} label="Preparando la bienvenida…">
                {() => null}
            </Loaded>
        </Welcome>
    );
}
