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

export function LinkedSources() {
    const { isReadOnly, sheet, linkSource } = useDesk();
    const id = useSelection((selection) => selection?.block?.id);
    const sources = useSelection((selection) => selection?.block?.source_ids);
    if (!id || !sources) return null;
    const unlink = (source: string) =>
        sheet.current?.changeBlock(id, { source_ids: sources.filter((other) => other !== source) });
    return (
        <Section title="Fuentes enlazadas">
            {sources.length === 0 ? (
                <p className="muted">
                    Este bloque no tiene fuente. Si contiene una afirmación verificable, enlaza el registro
                    que la respalda: Revisión la marcará como sin respaldo mientras tanto.
                </p>
            ) : (
                <ul className="desk-list">
                    {sources.map((source) => (
                        <li key={source}>
                            <Linked id={source} />
                            {!isReadOnly && (
                                <IconButton
                                    size="sm"
                                    icon="x"
                                    label="Quitar esta fuente del bloque"
                                    onClick={() => unlink(source)}
                                />
                            )}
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
                        Vellamor nunca crea una referencia a partir de texto libre: solo enlaza registros
                        comprobados.
                    </p>
                </>
            )}
        </Section>
    );
}
