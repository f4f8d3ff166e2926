import { useState } from "react";
import { StatusChip } from "../../features/review/StatusChip";
import { notify } from "../../hooks/notify";
import { Badge } from "../../kit/Badge";
import { Button, IconButton } from "../../kit/Button";
import { ConfirmDialog, Dialog } from "../../kit/Dialog";
import { Input } from "../../kit/Field";
import { Icon } from "../../kit/Icon";
import { Empty, Panel } from "../../kit/Page";
import { Section } from "../../kit/Section";
import { Table } from "../../kit/Table";

const sources = [
    { title: "Reducción de sodio y presión arterial", year: 2024, status: "VERIFICADO" },
    { title: "Dieta mediterránea en prevención primaria", year: 2023, status: "REVISAR" },
    { title: "Consumo de potasio y mortalidad", year: 2021, status: "NO_EVALUADO" },
] as const;

function Dialogs() {
    const [open, setOpen] = useState<"normal" | "wide" | "confirm" | null>(null);
    const close = () => setOpen(null);
    return (
        <Panel title="Diálogos">
            <div className="vm-row">
                <Button onClick={() => setOpen("normal")}>Diálogo</Button>
                <Button onClick={() => setOpen("wide")}>Diálogo ancho</Button>
                <Button onClick={() => setOpen("confirm")}>Confirmación</Button>
            </div>
            <Dialog
                open={open === "normal" || open === "wide"}
                wide={open === "wide"}
                title="Nueva fuente"
                onClose={close}
                footer={
                    <>
                        <Button onClick={close}>Cancelar</Button>
                        <Button variant="primary" onClick={() => notify.ok("Fuente añadida")}>
                            Añadir
                        </Button>
                    </>
                }
            >
                <Input label="DOI o PMID" hint="También puedes pegar la dirección del artículo." />
            </Dialog>
            <ConfirmDialog
                open={open === "confirm"}
                title="¿Eliminar «Sal y tensión»?"
                confirmLabel="Eliminar proyecto"
                onConfirm={close}
                onClose={close}
            >
                Irá a la papelera durante 30 días. Tus grabaciones originales no se tocan.
            </ConfirmDialog>
        </Panel>
    );
}

export function Layout() {
    return (
        <>
            <Panel title="Tabla" flush actions={<Button size="sm">Actualizar</Button>}>
                <Table columns={["Fuente", "Año", "Revisión"]}>
                    {sources.map(({ title, year, status }) => (
                        <tr key={title}>
                            <td>{title}</td>
                            <td className="mono">{year}</td>
                            <td>
                                <StatusChip status={status} />
                            </td>
                        </tr>
                    ))}
                </Table>
            </Panel>
            <Panel title="Lista" flush>
                <div className="vm-toolbar">
                    <IconButton icon="list" label="Lista" />
                    <IconButton icon="grid" label="Cuadrícula" />
                    <span className="vm-toolbar__sep" />
                    <IconButton icon="filter" label="Filtrar" />
                </div>
                <ul className="vm-list">
                    {sources.map(({ title, year }) => (
                        <li className="vm-list__item" key={title}>
                            <Icon name="book" />
                            {title}
                            <span className="muted">{year}</span>
                        </li>
                    ))}
                </ul>
            </Panel>
            <Panel flush>
                <Section
                    title="Apartado de un panel lateral"
                    help="Lo que necesita saber quien lo usa por primera vez."
                    actions={<Badge>3</Badge>}
                >
                    <div className="vm-fields">
                        <Input label="Nombre de la versión" />
                        <Button>Guardar versión</Button>
                    </div>
                </Section>
            </Panel>
            <Dialogs />
            <Panel>
                <Empty
                    icon="bulb"
                    title="Aún no hay ideas"
                    body="Apunta lo primero que te pregunten hoy en la consulta."
                    action={
                        <Button variant="primary" icon="plus">
                            Nueva idea
                        </Button>
                    }
                />
            </Panel>
        </>
    );
}
