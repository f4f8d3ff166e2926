import { useState } from "react";
import type { PublicationOriginKind } from "../../../api/contracts";
import type { RpcError } from "../../../api/rpc";
import { shortReference } from "../../../features/sources/references";
import { useMethod } from "../../../hooks/useMethod";
import { useScriptSummaries } from "../../../hooks/useScriptSummaries";
import { ALL_LISTED } from "../../../hooks/wholeLists";
import { Button } from "../../../kit/Button";
import { CutNote } from "../../../kit/CutNote";
import { FormDialog } from "../../../kit/Dialog";
import { Select } from "../../../kit/Field";
import { count, formatDate, formatLength } from "../../../kit/format";
import { Notice } from "../../../kit/Notice";
import { Spinner } from "../../../kit/Progress";
import { SearchField } from "../../../kit/SearchField";
import { Segmented } from "../../../kit/Segmented";
import { plainText } from "../../../kit/text";
import { isPublicationKind, kindOptions, type PublicationKind } from "../../../labels/publications";
import "../../../kit/toggle.css";

type Point = Extract<PublicationOriginKind, "SOURCE" | "IDEA" | "SCRIPT" | "TRANSCRIPT">;
type Candidate = {
    id: string;
    title: string;
    note: string;
    // What it is meant for.
    kind?: PublicationKind;
};

const points: { value: Point; label: string; help: string; empty: string }[] = [
    {
        value: "SOURCE",
        label: "Fuente",
        help: "Vincula la fuente a la pieza y deja su ficha a la vista. No redacta nada: ni resumen ni cifras salen de aquí.",
        empty: "Tu biblioteca de fuentes está vacía. Busca una en los proveedores oficiales.",
    },
    {
        value: "IDEA",
        label: "Idea",
        help: "Usa el título de la idea y vincula las fuentes que traía. El texto lo escribes tú.",
        empty: "No tienes ideas en el tablón.",
    },
    {
        value: "SCRIPT",
        label: "Guion",
        help: "Reparte tu propio texto en el formato elegido, por oraciones completas. No resume ni elimina frases.",
        empty: "No tienes guiones en el Escritorio.",
    },
    {
        value: "TRANSCRIPT",
        label: "Transcripción",
        help: "Reparte lo que dijiste en la sesión, a partir de su transcripción. Revisa la privacidad antes de compartirlo.",
        empty: "No hay sesiones transcritas. Transcribe una sesión desde Montaje.",
    },
];

const MOST_SHOWN = 200;

type Candidates = { list: Candidate[] | undefined; error: RpcError | null };

// Reads only what the chosen point needs, and never a whole script or transcript.
function useCandidates(point: Point): Candidates {
    const on = <Args,>(wanted: Point, args: Args) => (point === wanted ? args : null);
    const sources = useMethod("store.source_summaries", on("SOURCE", {}), { changes: ["source"] });
    const ideas = useMethod("store.ideas", on("IDEA", { limit: ALL_LISTED }), { changes: ["idea"] });
    const scripts = useScriptSummaries(point === "SCRIPT");
    const sessions = useMethod("store.session_summaries", on("TRANSCRIPT", { limit: ALL_LISTED }), {
        changes: ["session", "transcript"],
    });
    switch (point) {
        case "SOURCE":
            return {
                error: sources.error,
                list: sources.data?.map((source) => ({
                    id: source.id,
                    title: source.title || "(sin título)",
                    note: shortReference(source) || "Sin autores ni revista declarados",
                })),
            };
        case "IDEA":
            return {
                error: ideas.error,
                list: ideas.data
                    ?.filter(({ status }) => status !== "DISCARDED")
                    .map(({ id, title, summary, suggested_kind: kind }) => ({
                        id,
                        title,
                        note: summary,
                        kind: kind && isPublicationKind(kind) ? kind : undefined,
                    })),
            };
        case "SCRIPT":
            return {
                error: scripts.error,
                list: scripts.data
                    ?.filter(({ status }) => status !== "ARCHIVED")
                    .map(({ id, title, word_count: words, updated_at: changed }) => ({
                        id,
                        title,
                        note: `${count(words, "palabra", "palabras")} · ${formatDate(changed)}`,
                    })),
            };
        case "TRANSCRIPT":
            return {
                error: sessions.error,
                list: sessions.data
                    ?.filter((session) => session.has_transcript)
                    .map(({ id, title, duration_ns: length, started_at: started }) => ({
                        id,
                        title: title || "Sesión sin título",
                        note: `${formatLength(length / 1e9)} · ${formatDate(started)}`,
                    })),
            };
    }
}

type Props = {
    busy: boolean;
    onCreate: (kind: PublicationKind, origin: PublicationOriginKind, id: string) => void;
    // For a source that isn't in the library yet.
    onSearch: (kind: PublicationKind) => void;
    onClose: () => void;
};

// A publication that begins with something there is already.
export function Start({ busy, onCreate, onSearch, onClose }: Props) {
    const [wantedKind, setKind] = useState<PublicationKind | null>(null);
    const [point, setPoint] = useState<Point>("SOURCE");
    const [filter, setFilter] = useState("");
    const [chosen, setChosen] = useState<string | null>(null);
    const { list, error } = useCandidates(point);
    const { help, empty } = points.find(({ value }) => value === point) ?? points[0];
    const wanted = plainText(filter.trim());
    const matching = list?.filter(({ title, note }) => plainText(`${title} ${note}`).includes(wanted));
    const shown = matching?.slice(0, MOST_SHOWN);
    // Nothing is made of what the filter hides.
    const picked = shown?.find(({ id }) => id === chosen);
    const kind = wantedKind ?? picked?.kind ?? "POST_LINKEDIN";

    return (
        <FormDialog
            open
            wide
            title="Partir de una fuente, una idea, un guion o una transcripción"
            confirmLabel="Crear publicación"
            busy={busy}
            disabled={!picked}
            onSubmit={() => picked && onCreate(kind, point, picked.id)}
            onClose={onClose}
        >
            <Select
                label="Tipo de pieza"
                options={kindOptions}
                value={kind}
                onChange={({ target }) => setKind(target.value as PublicationKind)}
            />
            <Segmented
                label="Punto de partida"
                options={points}
                value={point}
                onChange={(next) => {
                    setPoint(next);
                    setChosen(null);
                    setFilter("");
                }}
            />
            <p className="muted">{help}</p>
            <SearchField label="Filtrar por título…" value={filter} onChange={setFilter} />
            {error && (
                <Notice
                    tone="warn"
                    title="No se han podido cargar todos los puntos de partida"
                    recovery="Cierra el diálogo y vuelve a abrirlo. Puedes empezar en blanco mientras tanto."
                />
            )}
            {!shown && !error && <Spinner label="Cargando…" />}
            {shown?.length === 0 && (
                <p className="muted">{list?.length === 0 ? empty : "Nada coincide con el filtro."}</p>
            )}
            {shown && shown.length > 0 && (
                <fieldset className="pub-candidates">
                    <legend className="sr-only">Puntos de partida</legend>
                    {shown.map(({ id, title, note }) => (
                        <label key={id}>
                            <input
                                type="radio"
                                className="vm-radio"
                                name="punto"
                                checked={id === chosen}
                                onChange={() => setChosen(id)}
                            />
                            <span>{title}</span>
                            <small className="muted">{note}</small>
                        </label>
                    ))}
                </fieldset>
            )}
            {matching && <CutNote shown={MOST_SHOWN} all={matching.length} />}
            {point === "SOURCE" && (
                <Button className="pub-elsewhere" icon="search" onClick={() => onSearch(kind)}>
                    Buscar otra fuente por DOI, PMID o consulta…
                </Button>
            )}
        </FormDialog>
    );
}
