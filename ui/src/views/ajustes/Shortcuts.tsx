import { Key } from "../../kit/Key";
import { Panel } from "../../kit/Page";
import { mainNavigation } from "../../shell/navigation";

const groups = [
    {
        title: "En cualquier momento",
        shortcuts: [
            { keys: "Ctrl K", does: "Buscar o ir a cualquier parte" },
            { keys: "Esc", does: "Cerrar lo que está abierto encima" },
        ],
    },
    {
        title: "Ir a una sección",
        description: "Pulsa G y, después, la letra. Mientras escribes en un campo no hacen nada.",
        shortcuts: mainNavigation.map(({ shortcut = "", label }) => ({ keys: shortcut, does: label })),
    },
    {
        title: "En pestañas y opciones",
        shortcuts: [
            { keys: "← →", does: "Elegir la anterior o la siguiente" },
            { keys: "Inicio Fin", does: "Elegir la primera o la última" },
        ],
    },
];

export function Shortcuts() {
    return groups.map(({ title, description, shortcuts }) => (
        <Panel key={title} title={title} description={description}>
            <dl className="ajustes-keys">
                {shortcuts.map(({ keys, does }) => (
                    <div key={keys}>
                        <dt>{does}</dt>
                        <dd className="vm-row">
                            {keys.split(" ").map((key) => (
                                <Key key={key}>{key}</Key>
                            ))}
                        </dd>
                    </div>
                ))}
            </dl>
        </Panel>
    ));
}
