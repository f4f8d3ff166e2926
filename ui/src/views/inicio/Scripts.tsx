import { useState } from "react";
import { Link, useNavigate } from "react-router";
import type { ScriptSummary } from "../../api/contracts";
import { useScriptSummaries } from "../../hooks/useScriptSummaries";
import { Badge } from "../../kit/Badge";
import { Button } from "../../kit/Button";
import { CutNote } from "../../kit/CutNote";
import { count, formatLength } from "../../kit/format";
import { oneStop } from "../../kit/listStops";
import { Panel } from "../../kit/Page";
import { SearchField } from "../../kit/SearchField";
import { plainText } from "../../kit/text";
import { addresses, viewAddress } from "../../labels/addresses";
import { pieceKinds } from "../../labels/pieces";
import type { BlockProps } from "./block";

// More than this many are looked for by name.
const FEW = 6;
// As many as the backend gives of the newest.
const MOST_SHOWN = 12;
const steps = ["Elige guion", "Comprueba cámara y audio", "REC"];

function Row({ script }: { script: ScriptSummary }) {
    const navigate = useNavigate();
    return (
        <li className="vm-list__item">
            <div className="home-entry">
                <Link to={addresses.script(script.id)}>{script.title}</Link>
                <p className="muted">
                    {script.notes_only ? (
                        <Badge>Solo notas</Badge>
                    ) : (
                        `${formatLength(script.estimated_seconds, { aligned: true })} · ${count(script.word_count, "palabra", "palabras")}`
                    )}{" "}
                    · {script.status === "APPROVED" ? "Aprobado" : "Borrador"} ·{" "}
                    {pieceKinds[script.kind].label}
                </p>
            </div>
            <Button
                size="sm"
                icon="camera"
                aria-label={`Grabar «${script.title}»`}
                onClick={() => navigate(addresses.recordScript(script.id))}
            >
                Grabar
            </Button>
        </li>
    );
}

// Those that were changed last, until one looks for another.
function useFound(newest: ScriptSummary[], search: string) {
    const wanted = newest.length > FEW ? plainText(search.trim()) : "";
    const all = useScriptSummaries(Boolean(wanted));
    if (!wanted) return { found: newest };
    const known = new Set(newest.map(({ id }) => id));
    const others = all.data?.filter(({ id }) => !known.has(id)) ?? [];
    const found = [...newest, ...others].filter(({ title }) => plainText(title).includes(wanted));
    return {
        found: found.filter(({ status }) => status !== "ARCHIVED"),
        hasArchived: found.some(({ status }) => status === "ARCHIVED"),
        isSearching: all.isPending,
    };
}

export function Scripts({ home: { scripts, counts } }: BlockProps) {
    const [search, setSearch] = useState("");
    const { found, hasArchived, isSearching } = useFound(scripts, search);
    const shown = found.slice(0, MOST_SHOWN);
    return (
        <Panel title="Grabar un vídeo" flush className="home-scripts">
            <ol className="home-steps muted">
                {steps.map((step) => (
                    <li key={step}>{step}</li>
                ))}
            </ol>
            {scripts.length === 0 && (
                <p className="home-empty">
                    Todavía no tienes guiones. Escribe uno en el{" "}
                    <Link to={viewAddress("escritorio")}>Escritorio</Link>, convierte una{" "}
                    <Link to={viewAddress("ideas")}>idea</Link> o empieza ahora mismo con unas notas.
                </p>
            )}
            {scripts.length > FEW && (
                <div className="home-search">
                    <SearchField
                        label="Buscar guion"
                        placeholder="Buscar guion…"
                        value={search}
                        onChange={setSearch}
                    />
                </div>
            )}
            {scripts.length > 0 && shown.length === 0 && !isSearching && (
                <p className="home-empty">
                    {hasArchived
                        ? `Lo que coincide con «${search}» está archivado en el Escritorio.`
                        : `Ningún guion coincide con «${search}».`}
                </p>
            )}
            <ul ref={oneStop} className="vm-list home-list">
                {shown.map((script) => (
                    <Row key={script.id} script={script} />
                ))}
            </ul>
            <div className="home-cut">
                <CutNote shown={shown.length} all={search.trim() ? found.length : counts.scripts} />
            </div>
        </Panel>
    );
}
