import { Link } from "react-router";
import { rpc } from "../../../api/rpc";
import { ProjectField } from "../../../features/projects/ProjectField";
import { shortReference } from "../../../features/sources/references";
import { SourceCard } from "../../../features/sources/SourceCard";
import { joinSources } from "../../../features/writing/units";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { Disclosure } from "../../../kit/Disclosure";
import { Notice } from "../../../kit/Notice";
import { Section } from "../../../kit/Section";
import { addresses } from "../../../labels/addresses";
import { publicationOrigins } from "../../../labels/publications";
import { withoutPartName } from "../../../labels/storedTexts";
import { useDesk } from "../editor/desk";
import { isMailLine } from "../text/units";
import { DisclosureSwitch, ReferencesSwitch } from "./Platform";

const places: Partial<Record<string, (id: string) => string>> = {
    SOURCE: addresses.source,
    SCRIPT: addresses.script,
    IDEA: addresses.idea,
};

export function PublicationProject() {
    const { draft, isReadOnly } = useDesk();
    const { id, project_id: project } = draft.stored.piece;
    const move = useAction(async (chosen: string) => {
        await rpc("library.piece_update", { id, patch: { project_id: chosen } });
        notify.ok("Publicación movida a otro proyecto");
    });
    return (
        <Section title="Archivo">
            <ProjectField isFiled disabled={isReadOnly || move.busy} value={project} onChange={move.run} />
        </Section>
    );
}

export function Origin() {
    const { draft, onOpen } = useDesk();
    const { kind, id, label } = draft.stored.origin;
    if (kind === "BLANK") return null;
    const address = places[kind];
    // Stored with words that say once more what the kind says.
    const name = withoutPartName(label).replace(
        /^(Guion|Transcripción local de|Derivada de una sesión grabada) ?/,
        "",
    );
    return (
        <Section title="Punto de partida">
            <p>
                {publicationOrigins[kind]}
                {name && `: ${name}`}
            </p>
            {id && address && <Link to={address(id)}>Abrir el punto de partida</Link>}
            {id && kind === "VARIANT" && (
                <Button onClick={() => onOpen(id)}>Abrir la publicación original</Button>
            )}
        </Section>
    );
}

function useCiteAgain(id: string) {
    const { draft, refresh } = useDesk();
    return useAction(async () => {
        await rpc("editorial.publication_cite_again", { piece_id: draft.stored.piece.id, source_id: id });
        await refresh();
    });
}

function Resting({ id }: { id: string }) {
    const { isReadOnly } = useDesk();
    const citeAgain = useCiteAgain(id);
    return (
        <Notice
            tone="info"
            title="No sale entre las referencias"
            body="El párrafo que respaldaba ya no está en el texto. Si vuelve, la referencia vuelve con él."
            action={
                !isReadOnly && (
                    <Button size="sm" busy={citeAgain.busy} onClick={() => citeAgain.run()}>
                        Citarla de todos modos
                    </Button>
                )
            }
        />
    );
}

function Linked({ id }: { id: string }) {
    const { draft, check, labels, active, isReadOnly, editing, cite } = useDesk();
    const source = useMethod("store.source", { id }, { changes: ["source"] });
    const isResting = check?.resting_sources.includes(id);
    const citeAgain = useCiteAgain(id);
    const citing = draft.units.filter((unit) => unit.source_ids.includes(id));
    const isInParts = draft.units.filter((unit) => !isMailLine(unit)).length > 1;
    const unit = draft.units.find((other) => other.id === active);
    const label = labels.get(active ?? "");
    const isLinked = unit?.source_ids.includes(id);

    // In one step, wherever it is linked.
    const setSources = (name: string, change: (ids: string[], unit: string) => string[]) =>
        editing.edit(name, (units) => ({
            units: units.map((one) => ({ ...one, source_ids: change(one.source_ids, one.id) })),
            id: active ?? units[0].id,
        }));
    const without = (ids: string[]) => ids.filter((other) => other !== id);

    return (
        <li>
            {source.data ? (
                <>
                    <SourceCard compact source={source.data} />
                    {source.data.abstract_text && (
                        <Disclosure summary="Resumen de la fuente">
                            <p>{source.data.abstract_text}</p>
                            <p className="vm-section__help">
                                Es texto de terceros: sirve para escribir con él a la vista, no para copiarlo.
                                Si solo tienes el resumen, el texto completo no se ha leído.
                            </p>
                        </Disclosure>
                    )}
                </>
            ) : source.error ? (
                <Notice
                    tone="warn"
                    title="Esta fuente ya no está en tu biblioteca"
                    body="No se incluirá en las referencias. Quítala o vuelve a importarla en Revisión."
                />
            ) : (
                <p className="muted">Cargando la fuente…</p>
            )}
            {isResting && <Resting id={id} />}
            {isInParts && (
                <p className="muted">Vinculada a: {citing.map((one) => labels.get(one.id)).join(", ")}</p>
            )}
            {!isReadOnly && (
                <div className="vm-row">
                    {source.data && shortReference(source.data) && unit && (
                        <Button
                            size="sm"
                            onClick={() => {
                                cite(source.data);
                                if (isResting) void citeAgain.run();
                            }}
                        >
                            Insertar cita corta
                        </Button>
                    )}
                    {isInParts && unit && (
                        <Button
                            decides
                            size="sm"
                            onClick={() =>
                                setSources(isLinked ? "Desvincular" : "Vincular", (ids, one) =>
                                    one !== unit.id ? ids : isLinked ? without(ids) : joinSources(ids, [id]),
                                )
                            }
                        >
                            {isLinked ? `Desvincular de ${label}` : `Vincular a ${label}`}
                        </Button>
                    )}
                    <Button decides size="sm" onClick={() => setSources("Quitar una fuente", without)}>
                        Quitar de la pieza
                    </Button>
                    <Link to={addresses.source(id)}>Ver ficha</Link>
                </div>
            )}
        </li>
    );
}

export function LinkedSources() {
    const { draft, check, labels, active, isReadOnly, linkSource } = useDesk();
    const ids = joinSources(...draft.units.map((unit) => unit.source_ids));
    const isInParts = draft.units.filter((unit) => !isMailLine(unit)).length > 1;
    return (
        <Section title={ids.length > 0 ? `Fuentes vinculadas (${ids.length})` : "Fuentes vinculadas"}>
            {ids.length === 0 && (
                <p className="muted">
                    Ninguna todavía. Vincula las fuentes que respaldan lo que afirmas: de ellas salen las
                    referencias y la revisión de afirmaciones. Solo se pueden vincular las de tu biblioteca.
                </p>
            )}
            {!isReadOnly && (
                <div className="vm-row">
                    <Button icon="link" onClick={linkSource}>
                        Vincular una fuente…
                    </Button>
                    {isInParts && <small className="muted">Se vincula a {labels.get(active ?? "")}.</small>}
                </div>
            )}
            <ul className="pub-sources">
                {ids.map((id) => (
                    <Linked key={id} id={id} />
                ))}
            </ul>
            {(check?.references.length ?? 0) > 0 && (
                <ReferencesSwitch
                    label="Añadir las referencias al texto"
                    description="Se componen desde estos registros; no se escriben a mano ni las redacta la IA."
                />
            )}
        </Section>
    );
}

export function Disclosures() {
    const { check } = useDesk();
    return (
        <Section title="Conflictos de intereses">
            {!check ? (
                <p className="muted">Comprobando tu perfil…</p>
            ) : check.coi_statements.length === 0 ? (
                <p className="muted">
                    Ninguna declaración de tu perfil coincide con este texto (por entidad, producto o tema).
                    Si procede alguna, añádela en <Link to="/perfil">Perfil › Conflictos de intereses</Link>.
                </p>
            ) : (
                <>
                    <ul>
                        {[...new Set(check.coi_statements)].map((statement) => (
                            <li key={statement}>{statement}</li>
                        ))}
                    </ul>
                    <DisclosureSwitch
                        label="Añadir la declaración al texto"
                        description="Si la desactivas habiendo un conflicto aplicable, la pieza no se puede aprobar ni exportar."
                    />
                </>
            )}
            {check?.sponsorship_notice && (
                <Notice tone="warn" title="Posible contenido patrocinado" body={check.sponsorship_notice} />
            )}
        </Section>
    );
}
