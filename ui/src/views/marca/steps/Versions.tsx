import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { formatDate } from "../../../kit/format";
import { Panel } from "../../../kit/Page";
import { Spinner } from "../../../kit/Progress";
import type { Brand } from "../useBrand";

type Props = {
    brand: Brand;
    // The stored brand can't be read: only an earlier version helps.
    isDamaged?: boolean;
};

export function Versions({ brand, isDamaged = false }: Props) {
    const { stored, form, undo, restore } = brand;
    const { data, isPending } = useMethod("brand.history", {}, { changes: ["brand_kit"] });
    const isBusy = undo.busy || restore.busy || (form.isChanged && !isDamaged);
    return (
        <Panel
            title="Historial"
            description="Cada guardado deja una versión. Deshacer y restaurar crean otra versión: nada se pierde."
            actions={
                !isDamaged && (
                    <Button
                        decides
                        icon="undo"
                        busy={undo.busy}
                        disabled={!stored.data?.can_undo || isBusy}
                        onClick={() => undo.run()}
                    >
                        Deshacer el último guardado
                    </Button>
                )
            }
            flush
        >
            {isPending && <Spinner label="Cargando el historial…" />}
            {data?.length === 0 && (
                <p className="marca-empty muted">El historial empieza con el primer guardado.</p>
            )}
            {form.isChanged && stored.data?.saved && (
                <p className="marca-empty muted">
                    Guarda o descarta los cambios para deshacer o restaurar una versión.
                </p>
            )}
            <ul className="vm-list marca-versions">
                {data?.map(({ version, summary, created_at }) => (
                    <li key={version} className="vm-list__item marca-item">
                        <div id={`marca-version-${version}`}>
                            <p>
                                Versión {version} · {summary}
                            </p>
                            <p className="muted">{formatDate(created_at, { time: true })}</p>
                        </div>
                        <Button
                            decides
                            size="sm"
                            aria-describedby={`marca-version-${version}`}
                            disabled={isBusy}
                            onClick={() => restore.run(version)}
                        >
                            Restaurar
                        </Button>
                    </li>
                ))}
            </ul>
        </Panel>
    );
}
