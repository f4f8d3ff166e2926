import { useEffect } from "react";
import { Link } from "react-router";
import type { LibrarySearchHit, WorkflowStatus } from "../../api/contracts";
import { useAction } from "../../hooks/useAction";
import { useAddress } from "../../hooks/useAddress";
import { useKept } from "../../hooks/useKept";
import { useMethod } from "../../hooks/useMethod";
import { useOnward } from "../../hooks/useOnward";
import { useSettled } from "../../hooks/useSettled";
import { Badge } from "../../kit/Badge";
import { Button } from "../../kit/Button";
import { Input, Select } from "../../kit/Field";
import { awaitWriter } from "../../kit/focus";
import { count } from "../../kit/format";
import { Icon } from "../../kit/Icon";
import { inForce } from "../../kit/inForce";
import { Loaded } from "../../kit/Loaded";
import { oneStop } from "../../kit/listStops";
import { addressOf, entities, foundAs, tellFound } from "../../labels/entities";
import { pieceKinds, workflowStatuses } from "../../labels/pieces";

const types = ["project", "piece", "script", "session", "transcript", "source", "idea", "claim"];
// The program keeps tags with a colon for itself.
const isOwn = (tag: string) => tag.includes(":");

// What was found stands between ‹ and ›.
function Snippet({ text }: { text: string }) {
    return text.split(/[‹›]/).map((part, index) =>
        // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a text stay as they are
        index % 2 === 1 ? <mark key={index}>{part}</mark> : part,
    );
}

function Title({
    hit: { entity_type: type, entity_id: id, title, kind, at_ns: at },
}: {
    hit: LibrarySearchHit;
}) {
    const address = useAddress("archivo");
    const goOn = useOnward();
    // Which recording a transcript belongs to has to be asked, and which publication a text.
    const find = useAction(async () => goOn(await addressOf(type, id, at)));
    const shown = title || "(sin título)";
    const isPublished = type === "script" && kind && pieceKinds[kind].medium === "text";
    if (type === "piece" || type === "transcript" || isPublished)
        return (
            <button
                type="button"
                onClick={() =>
                    type === "piece" ? address.put({ pieza: id }, { replace: true }) : find.run()
                }
            >
                {shown}
            </button>
        );
    const to = entities[type]?.address?.(id);
    return to ? <Link to={to}>{shown}</Link> : <span>{shown}</span>;
}

function Hit({ hit, all }: { hit: LibrarySearchHit; all: LibrarySearchHit[] }) {
    const { entity_type: type, snippet, tags, project_name: project, status } = hit;
    const { icon } = foundAs(hit);
    const stage =
        type === "piece" || type === "project" ? workflowStatuses[status as WorkflowStatus] : undefined;
    return (
        <li className="vm-list__item archive-hit">
            <Icon name={icon ?? "search"} />
            <div>
                <Title hit={hit} />
                {snippet && (
                    <p className="muted">
                        <Snippet text={snippet} />
                    </p>
                )}
                {tags
                    .filter((tag) => !isOwn(tag))
                    .map((tag) => (
                        <Badge key={tag}>{tag}</Badge>
                    ))}
            </div>
            <small className="muted">
                {[tellFound(hit, all), project, stage].filter(Boolean).join(" · ")}
            </small>
        </li>
    );
}

const MOST_FOUND = 60;
// What was typed before is nobody's any more.
const ASKER = crypto.randomUUID();

export function Search() {
    const [query, setQuery] = useKept("búsqueda", "");
    const [status, setStatus] = useKept("estado buscado", "");
    const [chosenTag, setTag] = useKept("etiqueta buscada", "");
    const [chosen, setChosen] = useKept<string[]>("tipos buscados", []);
    // What the palette has begun to look for, among everything.
    const address = useAddress("archivo");
    const asked = address.get("busca");
    // biome-ignore lint/correctness/useExhaustiveDependencies: once for each question
    useEffect(() => {
        if (asked === null) return;
        setQuery(asked);
        setStatus("");
        setTag("");
        setChosen([]);
        address.put({ busca: null }, { replace: true });
    }, [asked]);
    const settled = useSettled(query);
    const isWanted = query.trim().length >= 2 && settled.trim().length >= 2;
    const tags = useMethod("library.tags", {}, { changes: ["piece", "project", "idea"] })
        .data?.filter((used) => !isOwn(used.tag))
        .map((used) => ({ value: used.tag, label: `${used.tag} (${used.count})` }));
    const tag = inForce(chosenTag, tags);
    const hits = useMethod(
        "library.search",
        isWanted
            ? {
                  query: settled,
                  entity_types: chosen.length > 0 ? [...chosen].sort() : null,
                  status: (status || null) as WorkflowStatus | null,
                  tag: tag || null,
                  limit: MOST_FOUND,
                  asker: ASKER,
              }
            : null,
        { changes: ["piece", "project", "script", "session", "transcript", "source", "idea", "claim"] },
    );
    const isFiltered = chosen.length > 0 || status !== "" || tag !== "";
    const toggle = (type: string) =>
        setChosen(chosen.includes(type) ? chosen.filter((other) => other !== type) : [...chosen, type]);
    return (
        <div className="archive-search">
            <div className="archive-search__fields">
                <Input
                    ref={awaitWriter}
                    type="search"
                    label="Buscar en tu biblioteca"
                    placeholder="Guiones, piezas, fuentes, transcripciones…"
                    hint="No distingue mayúsculas ni tildes. Busca por comienzo de palabra."
                    value={query}
                    onChange={({ target }) => setQuery(target.value)}
                />
                <Select
                    label="Estado (piezas y proyectos)"
                    options={[
                        { value: "", label: "Cualquier estado" },
                        ...Object.entries(workflowStatuses).map(([value, label]) => ({ value, label })),
                    ]}
                    value={status}
                    onChange={({ target }) => setStatus(target.value)}
                />
                <Select
                    label="Etiqueta"
                    options={[{ value: "", label: "Cualquier etiqueta" }, ...(tags ?? [])]}
                    value={tag}
                    onChange={({ target }) => setTag(target.value)}
                />
            </div>
            <fieldset className="vm-row" aria-label="Tipos de resultado">
                {types.map((type) => (
                    <Button
                        key={type}
                        size="sm"
                        icon={entities[type].icon}
                        aria-pressed={chosen.includes(type)}
                        onClick={() => toggle(type)}
                    >
                        {entities[type].label}
                    </Button>
                ))}
                {chosen.length > 0 && (
                    <Button size="sm" variant="ghost" onClick={() => setChosen([])}>
                        Todos los tipos
                    </Button>
                )}
            </fieldset>
            {isWanted ? (
                <Loaded from={hits} label="Buscando…">
                    {(found) =>
                        found.length === 0 ? (
                            <p className="muted" role="status">
                                Sin resultados para «{settled}»{isFiltered && " con estos filtros"}. Prueba
                                con otra palabra o quita filtros.
                            </p>
                        ) : (
                            <>
                                <p className="muted" role="status">
                                    {found.length < MOST_FOUND
                                        ? count(found.length, "resultado", "resultados")
                                        : `Los ${MOST_FOUND} primeros resultados. Escribe otra palabra o filtra para encontrar los demás.`}
                                </p>
                                <ul ref={oneStop} className="vm-list archive-hits">
                                    {found.map((hit) => (
                                        <Hit
                                            key={`${hit.entity_type} ${hit.entity_id}`}
                                            hit={hit}
                                            all={found}
                                        />
                                    ))}
                                </ul>
                            </>
                        )
                    }
                </Loaded>
            ) : (
                <p className="muted">
                    Escribe al menos dos letras. La búsqueda es local: recorre títulos y contenido de guiones,
                    transcripciones, fuentes, ideas, piezas y proyectos guardados en este equipo. Lo que está
                    en la papelera no aparece.
                </p>
            )}
        </div>
    );
}
