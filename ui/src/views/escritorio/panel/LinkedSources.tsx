import { SourceCard } from "../../../features/sources/SourceCard";
import { useMethod } from "../../../hooks/useMethod";
import { Button, IconButton } from "../../../kit/Button";
import { Section } from "../../../kit/Section";
import { useDesk, useSelection } from "../desk";

function Linked({ id }: { id: string }) {
    const source = useMethod("store.source", { id }, { changes: ["source"] });
    if (source.data) return <SourceCard compact source={source.data} />;
    return (
        <p className="muted">
            {source.error ? "Esta fuente ya no está en tu biblioteca." : "Cargando fuente…"}
        </p>
    );
}

// Those that claims of the block rest on, though it doesn't cite them. They are linked and unlinked in the review.
// Null until they are known.
function useReviewed(block: string | undefined, cited: string[] | undefined) {
    const { script } = useDesk();
    const claims = useMethod("evidence.claims_list", { script_id: script.id }, { changes: ["claim"] });
    if (claims.isPending) return null;
    const backing = (claims.data ?? [])
        .filter((claim) => claim.script_block_id === block)
        .flatMap(({ links }) => links)
        .filter(({ relation }) => relation === "SUPPORTS" || relation === "PARTIALLY_SUPPORTS");
    return [...new Set(backing.map((link) => link.source_id))].filter((id) => !cited?.includes(id));
}

export function LinkedSources() {
    const { isReadOnly, sheet, linkSource } = useDesk();
    const id = useSelection((selection) => selection?.block?.id);
    const sources = useSelection((selection) => selection?.block?.source_ids);
    const reviewed = useReviewed(id, sources);
    if (!id || !sources) return null;
    const unlink = (source: string) =>
        sheet.current?.changeBlock(id, { source_ids: sources.filter((other) => other !== source) });
    return (
        <Section title="Fuentes enlazadas">
            {sources.length === 0 && reviewed?.length === 0 && (
                <p className="muted">
                    Este bloque no tiene fuente. Si contiene una afirmación verificable, enlaza el registro
                    que la respalda: Revisión la marcará como sin respaldo mientras tanto.
                </p>
            )}
            {sources.length + (reviewed?.length ?? 0) > 0 && (
                <ul className="desk-list">
                    {sources.map((source) => (
                        <li key={source}>
                            <Linked id={source} />
                            {!isReadOnly && (
                                <IconButton
                                    decides
                                    size="sm"
                                    icon="x"
                                    label="Quitar esta fuente del bloque"
                                    onClick={() => unlink(source)}
                                />
                            )}
                        </li>
                    ))}
                    {reviewed?.map((source) => (
                        <li key={source}>
                            <Linked id={source} />
                            <p className="muted">
                                Respalda una afirmación de este bloque: enlazada en Revisión.
                            </p>
                        </li>
                    ))}
                </ul>
            )}
            {!isReadOnly && (
                <>
                    <Button icon="link" onClick={linkSource}>
                        Enlazar una fuente
                    </Button>
                    <p className="vm-section__help">
                        Vellamor nunca crea una referencia por su cuenta: solo enlaza las de tu biblioteca, y
                        dice de cada una si se ha comprobado.
                    </p>
                </>
            )}
        </Section>
    );
}
