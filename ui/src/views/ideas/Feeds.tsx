import { Link } from "react-router";
import { rpc } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { formatDate } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { Notice } from "../../kit/Notice";
import { Panel } from "../../kit/Page";
import { Table } from "../../kit/Table";
import { Switch } from "../../kit/Toggle";
import { addresses } from "../../labels/addresses";
import { labelOf } from "../../labels/codes";
import { useFeeds } from "./shared";

const services = {
    pubmed: "PubMed",
    openalex: "OpenAlex",
    crossref: "Crossref",
    own: "Publicaciones propias",
    health_day: "Efemérides (OMS)",
};

const two = (value: number) => String(value).padStart(2, "0");

function HealthDays() {
    const days = useMethod("library.health_days", {}, { changes: [] });
    return (
        <Panel
            title="Efemérides sanitarias incluidas"
            description="Lista cerrada tomada de la página oficial de campañas de la OMS. Cada una entra en el tablón 45 días antes, con su enlace de origen y la fecha en que se comprobó."
        >
            <Loaded from={days} label="Cargando efemérides…">
                {(all) => (
                    <Table columns={["Fecha", "Efeméride", "Origen", "Comprobada"]}>
                        {all.map(
                            ({ slug, name, month, day, end_day: end, source_url: url, verified_on: on }) => (
                                <tr key={slug}>
                                    <td className="mono">
                                        {two(day)}
                                        {end ? `–${two(end)}` : ""}/{two(month)}
                                    </td>
                                    <td>{name}</td>
                                    <td className="mono ideas-url">{url}</td>
                                    <td>{formatDate(on)}</td>
                                </tr>
                            ),
                        )}
                    </Table>
                )}
            </Loaded>
        </Panel>
    );
}

export function Feeds() {
    const feeds = useFeeds();
    const turn = useAction(async (enabled: boolean) => {
        await rpc("library.feeds_set_auto", { enabled });
        await feeds.refetch();
    });
    return (
        <div className="ideas-scroll">
            <Loaded from={feeds} label="Cargando fuentes…">
                {(status) => (
                    <>
                        <Notice
                            title="Cómo se buscan ideas"
                            body={`Vellamor consulta PubMed, OpenAlex y Crossref con las ecuaciones y palabras clave de tus líneas editoriales, solo con la aplicación abierta y a través de la lista de destinos permitidos. ${status.note}`}
                        />
                        <Panel title="Actualización">
                            <div className="vm-stack">
                                <Switch
                                    label="Actualizar al abrir la aplicación y cada 12 horas mientras esté abierta"
                                    description={
                                        status.offline_mode &&
                                        "El modo sin conexión está activado en Ajustes: no se consulta ninguna fuente externa."
                                    }
                                    disabled={turn.busy}
                                    checked={status.auto_refresh}
                                    onCheckedChange={turn.run}
                                />
                                <p className="muted">
                                    Proveedores bibliográficos disponibles:{" "}
                                    {status.providers.map((name) => labelOf(services, name)).join(", ") ||
                                        "ninguno en esta instalación"}
                                    .{" "}
                                    {status.last_refresh_at
                                        ? `Última actualización: ${formatDate(status.last_refresh_at, { time: true })}.`
                                        : "Aún no se ha actualizado."}
                                </p>
                                {status.feeds.length === 0 ? (
                                    <p className="muted">
                                        Todavía no hay fuentes consultadas. Define ecuaciones PubMed y
                                        palabras clave en tus líneas editoriales (
                                        <Link to={addresses.profile("lineas")}>Perfil</Link>) y pulsa
                                        «Actualizar».
                                    </p>
                                ) : (
                                    <Table
                                        columns={[
                                            "Fuente",
                                            "Consulta",
                                            "Último control",
                                            "Último resultado válido",
                                            "Ideas nuevas",
                                            "Estado",
                                        ]}
                                    >
                                        {status.feeds.map((feed) => (
                                            <tr key={feed.key}>
                                                <td>{labelOf(services, feed.kind)}</td>
                                                <td className="ideas-url">{feed.target}</td>
                                                <td>{formatDate(feed.last_checked_at, { time: true })}</td>
                                                <td>{formatDate(feed.last_success_at, { time: true })}</td>
                                                <td className="mono">{feed.last_count}</td>
                                                <td>
                                                    {feed.last_error
                                                        ? `${feed.last_error}${feed.next_attempt_at ? ` Reintento a partir del ${formatDate(feed.next_attempt_at, { time: true })}.` : ""}`
                                                        : "Correcto"}
                                                </td>
                                            </tr>
                                        ))}
                                    </Table>
                                )}
                            </div>
                        </Panel>
                    </>
                )}
            </Loaded>
            <HealthDays />
        </div>
    );
}
