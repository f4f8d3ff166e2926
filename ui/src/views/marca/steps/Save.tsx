import { formatDate } from "../../../kit/format";
import { Notice } from "../../../kit/Notice";
import { Panel } from "../../../kit/Page";
import { Sheet } from "../sheet/Sheet";
import type { StepProps } from "./step";
import { Versions } from "./Versions";

const places = [
    [
        "Láminas:",
        "los mazos nuevos nacen con el tema «Mi marca» (colores, tipografías, pie y logotipo). En un mazo existente, pulsa «Aplicar mi marca» en su pestaña Tema.",
    ],
    [
        "Montaje:",
        "los subtítulos y el rótulo inferior de cada exportación usan estos colores, tipografías y márgenes.",
    ],
    ["Perfil:", "la identidad visual del perfil pasa a ser esta."],
] as const;

function stateOf({ state, brand }: StepProps) {
    if (!state.saved) return "Aún no has guardado la marca: lo que ves parte de la identidad de tu perfil.";
    if (brand.form.isChanged) return "Tienes cambios sin guardar.";
    return `Marca guardada el ${formatDate(state.updated_at, { time: true })} (revisión ${state.revision}).`;
}

export function Save(props: StepProps) {
    const { state, derived, brand } = props;
    const failing = derived?.failing ?? 0;
    return (
        <>
            <Panel title="Dónde se aplica al guardar">
                <ul className="marca-notes">
                    {places.map(([place, text]) => (
                        <li key={place}>
                            <strong>{place}</strong> {text}
                        </li>
                    ))}
                </ul>
            </Panel>
            {failing > 0 && (
                <Notice
                    tone="warn"
                    title={
                        failing === 1
                            ? "Un par de colores no llega al contraste mínimo"
                            : `${failing} pares de colores no llegan al contraste mínimo`
                    }
                    body="Puedes guardar igualmente, pero esos textos o gráficos se leerán mal. En el paso Color tienes una corrección propuesta para cada uno."
                />
            )}
            {state.profile_differs && (
                <Notice
                    title="La identidad se ha cambiado desde Perfil"
                    body="Lo que hay ahora en el perfil no coincide con la marca guardada. Al guardar aquí se vuelve a aplicar la marca."
                />
            )}
            <p>{stateOf(props)}</p>
            <Versions brand={brand} />
            <Sheet state={state} isChanged={brand.form.isChanged} />
        </>
    );
}
