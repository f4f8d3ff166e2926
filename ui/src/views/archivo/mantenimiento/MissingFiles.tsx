import type { ReconcileResult } from "../../../api/contracts";
import { queries } from "../../../hooks/queries";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { count } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { Notice } from "../../../kit/Notice";
import { Panel } from "../../../kit/Page";

const MOST = 40;
const kinds: Record<string, string> = {
    project_root: "Carpeta de proyecto ausente",
    asset: "Recurso ausente",
    picture: "Falta una imagen de un mazo",
    session_root: "Carpeta de sesión ausente",
    segment: "Faltan archivos de una grabación",
};

function Result({ result }: { result: ReconcileResult }) {
    const { broken, assets_checked: assets, sessions_checked: sessions, assets_restored: restored } = result;
    if (broken.length === 0)
        return (
            <Notice
                tone="ok"
                title="Todo en su sitio"
                body={`${count(assets, "recurso", "recursos")} y ${count(sessions, "sesión", "sesiones")} comprobados.${restored > 0 ? ` ${count(restored, "recurso que faltaba ha", "recursos que faltaban han")} vuelto a aparecer.` : ""}`}
            />
        );
    return (
        <>
            <Notice
                tone="warn"
                title={count(broken.length, "referencia rota", "referencias rotas")}
                body="Si has movido una carpeta de proyecto, ábrelo en «Carpetas» y enlázalo con su nueva ubicación."
            />
            <ul className="archive-broken">
                {broken.slice(0, MOST).map(({ kind, entity_id: id, title, path }) => (
                    <li key={`${kind} ${id} ${path}`}>
                        {kinds[kind] ?? kind}: {title}
                        <span className="mono muted">{path}</span>
                    </li>
                ))}
                {broken.length > MOST && <li>… y {broken.length - MOST} más.</li>}
            </ul>
        </>
    );
}

export function MissingFiles() {
    const [isAsked, setIsAsked] = useKept("referencias", false);
    const check = useMethod("library.reconcile", isAsked ? {} : null, { changes: ["project"] });
    return (
        <Panel title="Referencias rotas">
            <div className="vm-stack">
                <p>
                    Comprueba que las carpetas de proyecto, las grabaciones y los demás archivos siguen en
                    disco. Solo lee; no modifica ni borra nada.
                </p>
                <div className="vm-row">
                    <Button
                        icon="search"
                        busy={check.isFetching}
                        onClick={() => {
                            setIsAsked(true);
                            // The panels below speak of disks too, which may have come back.
                            void queries.invalidateQueries();
                        }}
                    >
                        Comprobar ahora
                    </Button>
                </div>
                {isAsked && (
                    <Loaded from={check} label="Comprobando…">
                        {(result) => <Result result={result} />}
                    </Loaded>
                )}
            </div>
        </Panel>
    );
}
