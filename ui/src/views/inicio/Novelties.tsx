import { Link } from "react-router";
import { useMethod } from "../../hooks/useMethod";
import { count, formatDate } from "../../kit/format";
import { Panel } from "../../kit/Page";
import { Spinner } from "../../kit/Progress";
import { viewAddress } from "../../labels/addresses";

// Whether there is something new to tell.
export function Novelties() {
    const novelties = useMethod(
        "library.novelties_summary",
        {},
        { changes: ["novelty", "brand_profile", "search_strategy", "connection"] },
    );
    const { data } = novelties;
    const hasAreas = Boolean(data?.areas.length);
    return (
        <Panel
            title="Novedades de tus áreas"
            actions={hasAreas && <Link to={viewAddress("novedades")}>Ver novedades</Link>}
        >
            {novelties.error && (
                <p>
                    No se han podido leer las novedades.{" "}
                    <Link to={viewAddress("novedades")}>Abrir Novedades</Link>
                </p>
            )}
            {!data && !novelties.error && <Spinner label="Leyendo las novedades guardadas…" />}
            {data && !hasAreas && (
                <p>
                    Aún no has elegido áreas de divulgación. Dinos sobre qué quieres divulgar y Vellamor
                    buscará artículos y guías recientes en PubMed y OpenAlex.{" "}
                    <Link to="/bienvenida">Elegir mis áreas</Link>
                </p>
            )}
            {data && hasAreas && (
                <>
                    <dl className="home-figures">
                        <div>
                            <dt>Artículos</dt>
                            <dd className="mono">{data.articles}</dd>
                        </div>
                        <div>
                            <dt>Guías</dt>
                            <dd className="mono">{data.guidelines}</dd>
                        </div>
                        <div>
                            <dt>Sin ver</dt>
                            <dd className="mono">{data.unseen}</dd>
                        </div>
                        <div>
                            <dt>Última actualización</dt>
                            <dd>
                                {data.last_success_at
                                    ? formatDate(data.last_success_at, { time: true })
                                    : "Aún sin consultar"}
                            </dd>
                        </div>
                    </dl>
                    <p className="muted">
                        {data.areas.length.toLocaleString("es-ES")}{" "}
                        {data.areas.length === 1 ? "área" : "áreas"}: {data.areas.join(" · ")}.
                        {data.answered < data.searches &&
                            ` ${data.searches - data.answered} de ${count(data.searches, "búsqueda", "búsquedas")} sin respuesta: de esas no se sabe.`}
                        {data.offline_mode && " Modo sin conexión activado: no se consultan las fuentes."}
                    </p>
                </>
            )}
        </Panel>
    );
}
