import { useId, useState } from "react";
import type { StrategyAiProposal, StrategyCheckResult, StrategyView } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useAiRequest } from "../../hooks/useAiRequest";
import { useForm } from "../../hooks/useForm";
import { useMethod } from "../../hooks/useMethod";
import { useProposed } from "../../hooks/useProposed";
import { Badge } from "../../kit/Badge";
import { Button } from "../../kit/Button";
import { Disclosure } from "../../kit/Disclosure";
import { Input, TextArea } from "../../kit/Field";
import { replaceTexts } from "../../kit/fieldSteps";
import { count, formatDate } from "../../kit/format";
import { Notice } from "../../kit/Notice";
import { Switch } from "../../kit/Toggle";
import { providerOutcomes, strategyOrigins, strategyPurposes } from "../../labels/areas";
import { labelOf } from "../../labels/codes";
import { useTaskRoutes } from "../ai/providers";
import "./areas.css";

const LONGEST_WINDOW = 3650;

// As the user has it on the screen.
type Search = { query: string; days: string };
// Whether it was saved after it had been tried.
type Trial = { of: Search; result: StrategyCheckResult; isSaved?: boolean };

const searchOf = ({ strategy }: StrategyView): Search => ({
    query: strategy.query,
    days: String(strategy.recency_days),
});

function readWindow(text: string) {
    const days = /^\s*\d+\s*$/.test(text) ? Number(text) : 0;
    return days >= 1 && days <= LONGEST_WINDOW ? days : null;
}

const isSameSearch = (one: Search, other: Search) =>
    one.query.trim() === other.query.trim() && one.days.trim() === other.days.trim();

// Only what differs from what is stored.
const changesOf = (now: Search, stored: Search) => ({
    query: now.query.trim() === stored.query.trim() ? undefined : now.query.trim(),
    recency_days: now.days.trim() === stored.days.trim() ? undefined : Number(now.days),
});

function TrialResult({ provider, trial }: { provider: string; trial: Trial }) {
    const { outcome, total, message, warnings, translation, checked_at: at } = trial.result;
    return (
        <div className="strategy__trial" role="status">
            {outcome === "OK" ? (
                <p>
                    <strong>
                        {provider} encuentra {count(total ?? 0, "resultado", "resultados")}
                    </strong>{" "}
                    con esta consulta ({formatDate(at, { time: true })}).{" "}
                    {!trial.isSaved && "No se ha guardado nada."}
                </p>
            ) : (
                <p>
                    <strong>{providerOutcomes[outcome]}.</strong> {message}
                </p>
            )}
            {warnings.map((warning) => (
                <p key={warning}>{warning}</p>
            ))}
            {translation && (
                <p className="muted">
                    Así la interpreta {provider}: <span className="mono">{translation}</span>
                </p>
            )}
        </div>
    );
}

type ProposalProps = {
    provider: string;
    proposal: StrategyAiProposal;
    busy: boolean;
    onAccept: () => void;
    onDiscard: () => void;
};

function Proposal({ provider, proposal, busy, onAccept, onDiscard }: ProposalProps) {
    return (
        <Notice
            title={`Propuesta de ${provider} (sin guardar)`}
            body={
                <>
                    <p className="mono strategy__query">{proposal.query}</p>
                    {proposal.rationale && <p>{proposal.rationale}</p>}
                    <p>
                        Solo usa descriptores MeSH confirmados en la NLM para esta área. La explicación es del
                        modelo y no está verificada: prueba la consulta antes de fiarte.
                    </p>
                </>
            }
            action={
                <>
                    <Button decides size="sm" variant="primary" busy={busy} onClick={onAccept}>
                        Aceptar propuesta
                    </Button>
                    <Button decides size="sm" onClick={onDiscard}>
                        Descartar
                    </Button>
                </>
            }
        />
    );
}

// How the searches for novelties went with it.
function Runs({ view }: { view: StrategyView }) {
    const { strategy, provider_label: provider, last_total: total } = view;
    // An outcome is that of the query as it is now.
    const last = strategy.last_outcome
        ? `${formatDate(strategy.last_run_at, { time: true })} · ${labelOf(providerOutcomes, strategy.last_outcome)}`
        : "aún no se ha ejecutado";
    return (
        <div className="strategy__runs muted">
            <p>
                Última consulta: {last}
                {total !== null &&
                    ` · ${count(total, "resultado", "resultados")} en ${provider} el ${formatDate(view.last_success_at)}`}
                {view.next_attempt_at &&
                    ` · reintento a partir del ${formatDate(view.next_attempt_at, { time: true })}`}
            </p>
            {view.last_error && <p>{view.last_error}</p>}
            {view.warnings.map((warning) => (
                <p key={warning}>{warning}</p>
            ))}
        </div>
    );
}

type EditorProps = { view: StrategyView; refetch: () => Promise<unknown> };

function QueryEditor({ view, refetch }: EditorProps) {
    const { strategy, provider_label: provider } = view;
    const { id } = strategy;
    const isPubMed = strategy.provider === "pubmed";
    const stored = searchOf(view);
    const form = useForm(`estrategia ${id}`, { data: stored, refetch }, (now: Search, before: Search) =>
        rpc("library.strategy_update", { id, ...changesOf(now, before) }),
    );
    const search = form.value ?? stored;
    const days = readWindow(search.days);
    const isChanged = !isSameSearch(search, stored);

    const [trial, setTrial] = useState<Trial | null>(null);
    const [proposal, setProposal] = useProposed<StrategyAiProposal | null>(`propuesta ${id}`, null, Boolean);
    const availability = useMethod("library.strategy_ai_availability", {}, { changes: ["ai_provider"] });
    const routes = useTaskRoutes();
    const route = routes.data?.find(({ task }) => task === "TOPIC_ANALYSIS");
    const assistant = route?.provider_label ?? "Vellamor Cloud";

    const save = useAction(async () => {
        await form.save();
        setTrial((tried) => tried && { ...tried, isSaved: true });
        notify.ok("Estrategia guardada", "Se usará tal cual la ves en la próxima búsqueda.");
    });
    const check = useAction(async () => {
        const result = await rpc("library.strategy_check", { id, ...changesOf(search, stored) });
        setTrial({ of: search, result });
    });
    const reset = useAction(async () => {
        await replaceTexts(async () => {
            await rpc("library.strategy_reset", { id });
            form.discard();
            await refetch();
        });
        notify.ok("Estrategia restablecida", "Vuelve a ser la generada por reglas a partir del área.");
    });
    const propose = useAiRequest(
        `consulta ${id}`,
        () => rpc("library.strategy_ai_prepare", { strategy_id: id }),
        (token) => rpc("library.strategy_ai_run", { token }),
        { canAllowProject: true },
    );
    const accept = useAction(async (query: string) => {
        await replaceTexts(async () => {
            await rpc("library.strategy_ai_accept", { strategy_id: id, query });
            setProposal(null);
            form.discard();
            await refetch();
        });
        notify.ok("Propuesta aceptada", "La consulta queda guardada, visible y editable.");
    });
    const isBusy = [save, check, reset, propose, accept].some(({ busy }) => busy);

    return (
        <div className="vm-stack strategy__editor">
            <TextArea
                label="Consulta"
                className="strategy__query"
                rows={isPubMed ? 3 : 4}
                spellCheck={false}
                value={search.query}
                onChange={({ target }) => form.set({ query: target.value })}
            />
            {!isPubMed && !isChanged && (
                <p className="muted">
                    Hoy se envía: <span className="mono strategy__query">{view.resolved_query}</span>
                </p>
            )}
            {trial && isSameSearch(trial.of, search) && <TrialResult provider={provider} trial={trial} />}
            <div className="strategy__actions">
                <Input
                    label="Ventana (días)"
                    inputMode="numeric"
                    error={days === null && "Entre 1 y 3.650 días."}
                    value={search.days}
                    onChange={({ target }) => form.set({ days: target.value })}
                    onEnter={() => isChanged && days !== null && !isBusy && save.run()}
                />
                <div className="vm-row">
                    <Button
                        variant="primary"
                        disabled={!isChanged || days === null || isBusy}
                        busy={save.busy}
                        onClick={save.run}
                    >
                        Guardar cambios
                    </Button>
                    <Button disabled={days === null || isBusy} busy={check.busy} onClick={check.run}>
                        Probar consulta
                    </Button>
                    {isChanged && (
                        <Button
                            decides
                            variant="ghost"
                            disabled={isBusy}
                            onClick={() => replaceTexts(form.discard)}
                        >
                            Descartar cambios
                        </Button>
                    )}
                    {!view.matches_rules && (
                        <Button
                            decides
                            variant="ghost"
                            disabled={isBusy}
                            busy={reset.busy}
                            onClick={reset.run}
                        >
                            Restablecer a reglas
                        </Button>
                    )}
                    {isPubMed && availability.data?.available && (
                        <Button
                            variant="ghost"
                            disabled={isBusy}
                            busy={propose.busy}
                            onClick={async () => {
                                const answer = await propose.run();
                                if (answer) setProposal(answer);
                            }}
                        >
                            Proponer con {assistant}
                        </Button>
                    )}
                </div>
            </div>
            <div ref={propose.answers}>
                {proposal && (
                    <Proposal
                        provider={assistant}
                        proposal={proposal}
                        busy={accept.busy}
                        onAccept={() => accept.run(proposal.query)}
                        onDiscard={() => setProposal(null)}
                    />
                )}
            </div>
        </div>
    );
}

type Props = EditorProps & {
    // Where it stands without its area.
    area?: string;
};

// One search for new literature: what it finds, and below that the query, which can be tried and changed.
export function StrategyCard({ view, refetch, area }: Props) {
    const { strategy, provider_label: provider } = view;
    const title = useId();
    const Title = area ? "h2" : "h4";
    const toggle = useAction(async (enabled: boolean) => {
        await rpc("library.strategy_update", { id: strategy.id, enabled });
        await refetch();
    });
    return (
        <article className="strategy" aria-labelledby={title}>
            <header className="vm-row">
                <Title id={title}>
                    {[provider, strategyPurposes[strategy.purpose], area].filter(Boolean).join(" · ")}
                </Title>
                <Badge tone="outline">{strategyOrigins[strategy.origin]}</Badge>
                <Switch
                    label={strategy.enabled ? "Activa" : "Pausada"}
                    checked={strategy.enabled}
                    disabled={toggle.busy}
                    onCheckedChange={toggle.run}
                />
            </header>
            <p>{strategy.explanation}</p>
            <Disclosure summary="Ver y cambiar la consulta">
                <QueryEditor view={view} refetch={refetch} />
            </Disclosure>
            <Runs view={view} />
        </article>
    );
}
