import type { ExportClearance } from "../../../api/contracts";
import { Notice } from "../../../kit/Notice";

export function isFinalAllowed({ blocking, human_approved, draft_only_reasons }: ExportClearance) {
    return blocking.length === 0 && human_approved && draft_only_reasons.length === 0;
}

export function draftReasons({ human_approved, draft_only_reasons }: ExportClearance) {
    const isSaid = draft_only_reasons.some((reason) => /aprobación humana/i.test(reason));
    return human_approved || isSaid
        ? draft_only_reasons
        : ["Falta la aprobación humana vigente para el contenido actual.", ...draft_only_reasons];
}

function Reasons({ reasons }: { reasons: string[] }) {
    return (
        <ul className="export-reasons">
            {reasons.map((reason) => (
                <li key={reason}>{reason}</li>
            ))}
        </ul>
    );
}

// Whether the piece may leave, and what stands in its way.
export function Clearance({ clearance }: { clearance: ExportClearance }) {
    if (clearance.blocking.length > 0)
        return (
            <Notice
                tone="block"
                role="status"
                title="La pieza tiene bloqueos"
                body={<Reasons reasons={clearance.blocking} />}
                recovery="Corrige o excluye lo señalado en Revisión y decide los avisos del reescaneo, aquí debajo. No existe exportación que lo omita."
            />
        );
    if (isFinalAllowed(clearance))
        return (
            <Notice
                tone="ok"
                title="Revisión humana vigente"
                body="La pieza puede exportarse como versión final."
            />
        );
    return (
        <Notice
            tone="warn"
            role="status"
            title="Aún no puede exportarse como versión final"
            body={<Reasons reasons={draftReasons(clearance)} />}
            recovery="Puedes exportar un borrador de trabajo: el archivo y su manifiesto quedan marcados como BORRADOR."
        />
    );
}
