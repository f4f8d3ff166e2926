import { useEffect, useState } from "react";
import { Link, useNavigate } from "react-router";
import type { IdeaDecision, IdeaPatch, IdeaView, PieceKind } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { ProjectField, useProjectChoice } from "../../features/projects/ProjectField";
import { NoticeBadges } from "../../features/sources/NoticeBadges";
import { useCommands } from "../../hooks/commands";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { useOnward } from "../../hooks/useOnward";
import { useSavedText } from "../../hooks/useSavedText";
import { Button } from "../../kit/Button";
import { Combobox } from "../../kit/Combobox";
import { TextArea } from "../../kit/Field";
import { takeFocus } from "../../kit/focus";
import { Loaded } from "../../kit/Loaded";
import { Menu } from "../../kit/Menu";
import { Section } from "../../kit/Section";
import { tooltip } from "../../kit/Tooltip";
import { addresses, viewAddress } from "../../labels/addresses";
import { pieceKinds } from "../../labels/pieces";
import {
    isPublicationKind,
    kindOptions,
    type PublicationKind,
    publicationKinds,
} from "../../labels/publications";
import { checkedOn } from "../../labels/sources";
import { Correction } from "./Correction";
import { ideaCommands } from "./commands";
import { Discard, Postpone } from "./Decisions";
import { kindOptions as pieceOptions, useAdded, useLines } from "./shared";

const priorities = ["1 · Muy baja", "2 · Baja", "3 · Normal", "4 · Alta", "5 · Muy alta"].map((label) => ({
    value: label[0],
    label,
}));

const isWebLink = (text: string) => /^https?:\/\/\S+$/.test(text.trim()) && text.trim().length >= 12;

function Evidence({ sources }: Pick<IdeaView, "sources">) {
    return (
        <Section title="Evidencia enlazada">
            {sources.length === 0 && (
                <p className="muted">
                    Sin fuentes bibliográficas enlazadas. Antes de afirmar nada, busca y verifica la evidencia
                    en Revisión.
                </p>
            )}
            <ul className="ideas-sources">
                {sources.map((source) => (
                    <li key={source.id}>
                        <Link to={addresses.source(source.id)}>{source.title}</Link>
                        <p className="muted">
                            {[
                                source.journal,
                                source.year,
                                source.doi && `doi:${source.doi}`,
                                source.pmid && `PMID ${source.pmid}`,
                                checkedOn(source),
                            ]
                                .filter(Boolean)
                                .join(" · ")}
                        </p>
                        <NoticeBadges notices={source.notices} />
                    </li>
                ))}
            </ul>
        </Section>
    );
}

const signed = (points: number) =>
    points.toLocaleString("es-ES", {
        minimumFractionDigits: 1,
        maximumFractionDigits: 1,
        signDisplay: "always",
    });

function Reasons({ explanation }: Pick<IdeaView, "explanation">) {
    return (
        <Section
            title="Por qué te la propongo"
            help={
                explanation.learned
                    ? "Incluye lo aprendido de tus decisiones anteriores; puedes reiniciarlo en «Cómo se ordenan»."
                    : "Todavía sin aprendizaje: la puntuación usa solo reglas fijas."
            }
        >
            <dl className="ideas-reasons">
                {explanation.contributions.map(({ feature, label, points }) => (
                    <div key={feature}>
                        <dt>{label}</dt>
                        <dd className="mono" data-sign={feature === "base" ? undefined : Math.sign(points)}>
                            {feature === "base" ? Math.round(points) : signed(points)}
                        </dd>
                    </div>
                ))}
                <div>
                    <dt>Relevancia (de 0 a 100)</dt>
                    <dd className="mono">{Math.round(explanation.score)}</dd>
                </div>
            </dl>
        </Section>
    );
}

function Summary({ idea: { id, summary } }: Pick<IdeaView, "idea">) {
    const field = useSavedText(`idea ${id} resumen`, summary, (text) =>
        rpc("library.idea_update", { id, patch: { summary: text } }),
    );
    return (
        <Section title="Resumen">
            <TextArea ref={takeFocus} label="Resumen" hideLabel {...field} />
        </Section>
    );
}

function Settings({ view: { idea } }: { view: IdeaView }) {
    const lines = useLines(idea.line_id ?? undefined) ?? [];
    const save = useAction((patch: IdeaPatch) => rpc("library.idea_update", { id: idea.id, patch }));
    return (
        <div className="vm-fields ideas-settings">
            <Combobox
                label="Línea editorial"
                disabled={save.busy}
                options={[{ value: "", label: "Sin línea" }, ...lines]}
                value={idea.line_id ?? ""}
                onChange={(line_id) => save.run({ line_id })}
            />
            <Combobox<PieceKind | "">
                label="Formato sugerido"
                disabled={save.busy}
                placeholder="Sin decidir"
                options={pieceOptions}
                value={idea.suggested_kind ?? ""}
                onChange={(kind) => kind && save.run({ suggested_kind: kind })}
            />
            <Combobox
                label="Tu prioridad"
                disabled={save.busy}
                options={priorities}
                value={String(idea.priority)}
                onChange={(priority) => save.run({ priority: Number(priority) })}
            />
        </div>
    );
}

const decided: Record<IdeaDecision, string> = {
    ACCEPT: "Idea aceptada",
    POSTPONE: "Idea pospuesta",
    DISCARD: "Idea descartada",
    REOPEN: "Decisión deshecha",
};

// Where the work on a converted idea goes on.
export const placeOf = (kind: PieceKind | null, script: string, piece?: string) =>
    kind && pieceKinds[kind].medium === "text" && piece
        ? addresses.publication(piece)
        : addresses.script(script);

// In the idea's format. One that is still undecided, or is no text, leaves the choice to the user.
type PublicationProps = Pick<IdeaView, "idea"> & { project: string | undefined };

function CreatePublication({ idea: { id, suggested_kind: kind }, project }: PublicationProps) {
    const navigate = useNavigate();
    const placeFor = (wanted: PublicationKind) =>
        viewAddress("publicaciones", { nueva: wanted, idea: id, proyecto: project });
    if (kind && isPublicationKind(kind))
        return (
            <Link className="vm-btn" to={placeFor(kind)} {...tooltip(publicationKinds[kind].label)}>
                Crear publicación
            </Link>
        );
    return (
        <Menu
            label="Formato de la publicación"
            button={<Button>Crear publicación…</Button>}
            items={kindOptions.map(({ value, label }) => ({ label, run: () => navigate(placeFor(value)) }))}
        />
    );
}

type Props = {
    view: IdeaView;
    // Was added just now.
    isNew: boolean;
    refetch: () => Promise<unknown>;
    onDecided: (id: string) => void;
};

function Details({ view, isNew, refetch, onDecided }: Props) {
    const { idea } = view;
    const goOn = useOnward();
    const [dialog, setDialog] = useState<"postpone" | "discard" | "edit" | null>(null);
    const decide = useAction(async (decision: IdeaDecision, reason?: string, until?: string) => {
        await rpc("library.idea_decide", { id: idea.id, decision, reason, postponed_until: until });
        setDialog(null);
        notify.ok(decided[decision]);
        onDecided(idea.id);
    });
    const project = useProjectChoice("idea");
    const convert = useAction(async () => {
        const made = await rpc("library.idea_convert", { id: idea.id, project_id: project.own });
        notify.ok(
            "Borrador de guion creado",
            "Contiene el título, tus notas y las fuentes enlazadas. El texto lo escribes tú.",
        );
        goOn(placeOf(made.idea.suggested_kind, made.script_id, made.piece_id));
    });
    const isConverted = idea.status === "CONVERTED" && idea.converted_script_id !== null;
    const isBusy = decide.busy || convert.busy;
    const unless = (status: IdeaView["idea"]["status"], run: () => unknown) =>
        !isConverted && !isBusy && idea.status !== status && run;
    const bound = useCommands(ideaCommands, {
        accept: unless("ACCEPTED", () => decide.run("ACCEPT")),
        postpone: unless("POSTPONED", () => setDialog("postpone")),
        discard: unless("DISCARDED", () => setDialog("discard")),
        convert: unless("DISCARDED", convert.run),
        reopen: unless("NEW", () => decide.run("REOPEN")),
    });
    const button = (name: keyof typeof bound, variant?: "primary") =>
        !bound[name].disabled && (
            <Button
                variant={variant}
                busy={name === "convert" && convert.busy}
                {...tooltip(bound[name].label, bound[name].keys as string)}
                onClick={() => void bound[name].run()}
            >
                {bound[name].label}
            </Button>
        );
    return (
        <>
            <header>
                <h2>{idea.title}</h2>
                <div className="vm-row">
                    {isConverted ? (
                        <OpenConverted idea={idea} />
                    ) : (
                        <>
                            {button("convert", "primary")}
                            <CreatePublication idea={idea} project={project.own} />
                            {button("accept")}
                            {button("postpone")}
                            {button("discard")}
                            {button("reopen")}
                        </>
                    )}
                </div>
            </header>
            {isNew && <Summary idea={idea} />}
            {!isNew && idea.summary && (
                <Section title="Resumen">
                    <p>{idea.summary}</p>
                </Section>
            )}
            <Section
                title="Origen comprobable"
                actions={
                    <Button size="sm" variant="ghost" icon="pen" onClick={() => setDialog("edit")}>
                        Corregir
                    </Button>
                }
            >
                <p>{idea.rationale}</p>
                <p className="muted">
                    {isWebLink(idea.origin_ref) ? (
                        <a href={idea.origin_ref} target="_blank" rel="noreferrer">
                            {idea.origin_ref}
                        </a>
                    ) : (
                        idea.origin_ref
                    )}
                </p>
                {idea.decision_reason && <p>Motivo de tu decisión: {idea.decision_reason}</p>}
            </Section>
            {!isConverted && (
                <Section title="Al empezar a escribir">
                    <ProjectField {...project.field} />
                </Section>
            )}
            <Evidence sources={view.sources} />
            <Settings view={view} />
            <Reasons explanation={view.explanation} />
            {dialog === "postpone" && (
                <Postpone
                    busy={decide.busy}
                    onDecide={(until, reason) => decide.run("POSTPONE", reason, until)}
                    onClose={() => setDialog(null)}
                />
            )}
            {dialog === "discard" && (
                <Discard
                    busy={decide.busy}
                    onDecide={(reason) => decide.run("DISCARD", reason)}
                    onClose={() => setDialog(null)}
                />
            )}
            {dialog === "edit" && (
                <Correction view={view} refetch={refetch} onClose={() => setDialog(null)} />
            )}
        </>
    );
}

type OpenProps = { id: string; onDecided: (id: string) => void };

// The whole idea, as it is stored now. Whatever happens to its row, it stays until another one is opened.
export function OpenIdea({ id, onDecided }: OpenProps) {
    const idea = useMethod("library.idea", { id }, { changes: ["idea", "source", "line"] });
    const [added, setAdded] = useAdded();
    const [isNew] = useState(added === id);
    useEffect(() => setAdded(null), [setAdded]);
    return (
        <section className="ideas-details" aria-label={idea.data?.idea.title ?? "Idea"}>
            <Loaded from={idea} label="Cargando la idea…">
                {(view) => <Details view={view} isNew={isNew} refetch={idea.refetch} onDecided={onDecided} />}
            </Loaded>
        </section>
    );
}

function OpenConverted({ idea }: Pick<IdeaView, "idea">) {
    const goOn = useOnward();
    const open = useAction(async () => {
        const script = idea.converted_script_id ?? "";
        const [piece] = await rpc("store.pieces", { key: "script_id", value: script });
        goOn(placeOf(idea.suggested_kind, script, piece?.id));
    });
    return (
        <Button variant="primary" busy={open.busy} onClick={() => open.run()}>
            {idea.suggested_kind && isPublicationKind(idea.suggested_kind)
                ? "Abrir la publicación"
                : "Abrir el guion"}
        </Button>
    );
}
