import type { Methods } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { Button } from "../../../kit/Button";
import { Input } from "../../../kit/Field";
import { count } from "../../../kit/format";
import { oneStop } from "../../../kit/listStops";
import { Notice } from "../../../kit/Notice";
import { say } from "../../../kit/say";
import { labelOf } from "../../../labels/codes";
import { sourceProviders } from "../../../labels/sources";
import { Linked } from "../LibraryList";
import { SourceCard } from "../SourceCard";
import type { AddingProps } from "./AddSource";
import { Failure } from "./Failure";

type Result = Methods["evidence.source_search"]["result"];
type Found = { query: string; result: Result };

const SHORTEST = 3;

const issuesOf = ({ provider_issues: issues }: Result) =>
    issues
        .map(({ provider, message }) => `${labelOf(sourceProviders, provider.toUpperCase())}: ${message}`)
        .join(" · ");

type Saving = AddingProps & { onSaved: (candidate: string, source: string) => void };

type CandidateProps = Saving & { candidate: Result["candidates"][number] };

function Candidate({ candidate, linked, onPick, onSaved }: CandidateProps) {
    const { record, import_identifier: identifier, saved_source_id: saved } = candidate;
    const pick = useAction(
        async () => {
            if (!identifier) return;
            const source = await rpc("evidence.source_resolve", { identifier });
            onPick(source);
            onSaved(record.id, source.id);
        },
        { quiet: true },
    );
    const label = saved ? "Elegir" : "Importar y elegir";
    if (saved && linked.includes(saved))
        return (
            <li>
                <Linked source={record} />
            </li>
        );
    return (
        <li>
            <SourceCard compact source={record} />
            {identifier ? (
                <Button
                    size="sm"
                    busy={pick.busy}
                    aria-label={`${label} ${record.title || "(sin título)"}`}
                    onClick={pick.run}
                >
                    {label}
                </Button>
            ) : (
                <span className="muted">Sin identificador</span>
            )}
            <Failure error={pick.error} />
        </li>
    );
}

const toldOf = ({ query, result }: Found) =>
    result.candidates.length === 0
        ? `Ningún proveedor ha devuelto resultados para «${query}».`
        : count(result.candidates.length, "resultado", "resultados");

function Results({ found, ...rest }: Saving & { found: Found }) {
    const { result } = found;
    return (
        <>
            {result.provider_issues.length > 0 && (
                <Notice
                    title="Algún proveedor no ha respondido"
                    body={`${issuesOf(result)} Los resultados mostrados son de los demás; no significa que no haya más.`}
                />
            )}
            {result.candidates.length === 0 && <p className="muted">{toldOf(found)}</p>}
            <ul ref={oneStop} aria-label="Resultados de la búsqueda">
                {result.candidates.map((candidate) => (
                    <Candidate key={candidate.record.id} candidate={candidate} {...rest} />
                ))}
            </ul>
        </>
    );
}

export function Search(props: AddingProps) {
    const [query, setQuery] = useKept("fuente buscada", "");
    const [found, setFound] = useKept<Found | null>("fuentes encontradas", null);
    const search = useAction(
        async () => {
            const next = { query, result: await rpc("evidence.source_search", { query }) };
            setFound(next);
            say(toldOf(next));
        },
        { quiet: true },
    );
    // What was taken from here stands in the library from then on.
    function noteSaved(taken: string, source: string) {
        const marked = (candidate: Result["candidates"][number]) =>
            candidate.record.id === taken ? { ...candidate, saved_source_id: source } : candidate;
        setFound(
            (last) =>
                last && {
                    ...last,
                    result: { ...last.result, candidates: last.result.candidates.map(marked) },
                },
        );
    }
    const isLongEnough = [...query.trim()].length >= SHORTEST;
    function submit(event: React.FormEvent) {
        event.preventDefault();
        if (isLongEnough) void search.run();
    }
    return (
        <>
            <form className="vm-fields" onSubmit={submit}>
                <Input
                    label="Buscar en PubMed, Crossref y OpenAlex"
                    placeholder="p. ej. stroke mobile health randomized"
                    value={query}
                    onChange={({ target }) => setQuery(target.value)}
                />
                <Button
                    type="submit"
                    variant="primary"
                    icon="search"
                    busy={search.busy}
                    disabled={!isLongEnough}
                >
                    Buscar
                </Button>
            </form>
            <Failure error={search.error} onMended={search.run} />
            {found && <Results found={found} onSaved={noteSaved} {...props} />}
        </>
    );
}
