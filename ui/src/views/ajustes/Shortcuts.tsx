import { useQuery } from "@tanstack/react-query";
import { allCommandGroups } from "../../hooks/commands";
import { shownKeys } from "../../kit/action";
import { Keys } from "../../kit/Key";
import { useLetters } from "../../kit/letters";
import { Panel } from "../../kit/Page";
import { Terms } from "../../kit/Terms";
import { Switch } from "../../kit/Toggle";
import { mainNavigation } from "../../labels/navigation";

const groups: { title: string; description?: string; shortcuts: [does: string, keys: string][] }[] = [
    {
        title: "En cualquier momento",
        shortcuts: [
            ["Buscar o ir a cualquier parte", "Ctrl K"],
            ["Cerrar lo que está abierto encima", "Esc"],
            ["Ampliar la ventana", "Ctrl +"],
            ["Reducirla", "Ctrl -"],
            ["Verla a su tamaño", "Ctrl 0"],
        ],
    },
    {
        title: "Ir a una sección",
        description: "Pulsa G y, después, la letra. Mientras escribes en un campo no hacen nada.",
        shortcuts: mainNavigation.map(({ shortcut = "", label }) => [label, shortcut]),
    },
    {
        title: "En pestañas y opciones",
        shortcuts: [
            ["Elegir la anterior o la siguiente", "← →"],
            ["Elegir la primera o la última", "Inicio Fin"],
        ],
    },
    {
        title: "En listas y tablas",
        description: "Tab lleva a la lista y, desde ella, a lo que has abierto.",
        shortcuts: [
            ["Ir a la fila anterior o a la siguiente", "↑ ↓"],
            ["Ir a la primera o a la última", "Inicio Fin"],
        ],
    },
];

export function Shortcuts() {
    const { data: views = [] } = useQuery({ queryKey: ["command groups"], queryFn: allCommandGroups });
    const [areLettersOn, setLetters] = useLetters();
    const ofViews = views.map(({ title, commands }) => ({
        title: `En ${title}`,
        description: undefined,
        shortcuts: Object.values(commands).flatMap(({ label, keys }): [string, string][] => {
            const shown = shownKeys(keys);
            return shown ? [[label, shown]] : [];
        }),
    }));
    return (
        <>
            <Panel title="Atajos de una sola letra">
                <Switch
                    label="Usar atajos de una sola letra"
                    description="Apágalos si dictas o si se te escapan teclas. Los que llevan Ctrl o Alt siguen funcionando."
                    checked={areLettersOn}
                    onCheckedChange={setLetters}
                />
            </Panel>
            {[...groups, ...ofViews].map(({ title, description, shortcuts }) => (
                <Panel key={title} title={title} description={description}>
                    <Terms items={shortcuts.map(([does, keys]) => [does, <Keys key={does}>{keys}</Keys>])} />
                </Panel>
            ))}
        </>
    );
}
