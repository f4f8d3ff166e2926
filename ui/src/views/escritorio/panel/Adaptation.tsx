import { type Ref, useState } from "react";
import { Link } from "react-router";
import type { LostSupport, PlatformAdaptation } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { copyText } from "../../../features/files/copy";
import { FindingList } from "../../../features/privacy/FindingList";
import { Certainty } from "../../../features/writing/Certainty";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { useOnward } from "../../../hooks/useOnward";
import { useProposed } from "../../../hooks/useProposed";
import { Button, IconButton } from "../../../kit/Button";
import { Select } from "../../../kit/Field";
import { Icon } from "../../../kit/Icon";
import { Notice } from "../../../kit/Notice";
import { Section } from "../../../kit/Section";
import { addresses, viewAddress } from "../../../labels/addresses";
import { useDesk } from "../desk";
import { useFoundData, useFoundReferences } from "../useFoundData";
import { type Made, useSaid } from "../useSaid";
import { type Answer, useDecisions, useScriptAi } from "../useScriptAi";
import { Limits } from "./Limits";

const format = (value: number) => value.toLocaleString("es-ES");

type TextProps = { text: string; length?: number; limit?: number; disabled?: boolean; onCopy?: () => void };

function OutgoingText({ text, length = 0, limit = 0, disabled, onCopy }: TextProps) {
    const isOver = limit > 0 && length > limit;
    return (
        <li>
            <p className="desk-comment">{text}</p>
            <p className="vm-row">
                {length > 0 && (
                    <span className="vm-section__help" data-over={isOver || undefined}>
                        {isOver && <Icon name="triangle" size={12} />} {format(length)}
                        {limit > 0 && ` / ${format(limit)}`} caracteres{isOver && " · supera el límite"}
                    </span>
                )}
                <Button
                    size="sm"
                    icon="copy"
                    disabled={disabled}
                    onClick={async () => (await copyText(text)) && onCopy?.()}
                >
                    Copiar
                </Button>
            </p>
        </li>
    );
}

type AdaptedProps = { adaptation: PlatformAdaptation; disabled?: boolean; onCopy?: () => void };

// The text as it goes out, whoever has written it.
function Adapted({ adaptation, ...rest }: AdaptedProps) {
    const { label, items, char_counts: lengths, limit, warnings, serious, references } = adaptation;
    const isApart = references.length > 0 && !items.some((item) => item.includes(references[0]));
    return (
        <>
            {warnings.map((warning) => (
                <Notice key={warning} tone={serious.includes(warning) ? "warn" : "info"} title={warning} />
            ))}
            <ul className="desk-entries" aria-label={`Texto para ${label}`}>
                {items.map((item, index) => (
                    // biome-ignore lint/suspicious/noArrayIndexKey: an item is its place in the thread
                    <OutgoingText key={index} text={item} length={lengths[index]} limit={limit} {...rest} />
                ))}
            </ul>
            {isApart && (
                <>
                    <h3>Referencias, para una respuesta o el enlace</h3>
                    <ul className="desk-entries" aria-label="Referencias aparte">
                        <OutgoingText
                            disabled={rest.disabled}
                            text={references
                                .map((reference, index) => `${index + 1}. ${reference}`)
                                .join("\n")}
                        />
                    </ul>
                </>
            )}
        </>
    );
}

type DangersProps = {
    lost: LostSupport[];
    found: ReturnType<typeof useFoundData>;
    // Whose references may name a patient.
    sources: string[];
};

// What must be settled before the text goes out. It is named above it.
function Dangers({ lost, found, sources }: DangersProps) {
    return (
        <>
            {lost.length > 0 && (
                <Notice
                    tone="block"
                    role="status"
                    title="Hay frases que se apoyan en un estudio retractado"
                    body={lost.map(({ sentence, source_title: source }) => (
                        <p key={`${sentence} ${source}`}>
                            «{sentence}»: {source}
                        </p>
                    ))}
                    recovery="Cambia la frase, dale otra fuente o quítala del guion para poder copiar el texto."
                />
            )}
            {found.critical.length > 0 && (
                <>
                    <Notice
                        tone="block"
                        role="status"
                        title="El texto puede decir quién es un paciente"
                        recovery="Corrígelo o decide cada dato para poder copiar el texto."
                    />
                    <FindingList findings={found.critical} canAcceptRisk wayTo={found.wayTo} />
                </>
            )}
            {sources.length > 0 && (
                <Notice
                    tone="block"
                    role="status"
                    title="Una referencia escrita a mano puede decir quién es un paciente"
                    recovery="Corrígela o decide cada dato en su ficha para poder copiar el texto."
                    action={<Link to={addresses.source(sources[0])}>Ver la fuente</Link>}
                />
            )}
        </>
    );
}

type OutdatedProps = { isScript: boolean; busy: boolean; onRenew: () => void };

function Outdated({ isScript, busy, onRenew }: OutdatedProps) {
    return (
        <Notice
            tone="warn"
            role="status"
            title={
                isScript
                    ? "El guion ha cambiado desde que se hizo este texto"
                    : "Lo que declaras sobre tus intereses ha cambiado desde que se hizo este texto"
            }
            body="Puede decir lo que ya has corregido, así que no se puede copiar."
            action={
                <Button size="sm" busy={busy} onClick={onRenew}>
                    Volver a adaptar
                </Button>
            }
        />
    );
}

type ProposalProps = {
    heading: Ref<HTMLHeadingElement>;
    proposal: Answer<"ADAPTATION">;
    isOld: boolean;
    disabled: boolean;
    onClose: () => void;
};

function Proposal({ heading, proposal, isOld, disabled, onClose }: ProposalProps) {
    const { text, check, adaptation } = proposal;
    const decide = useDecisions();
    return (
        <>
            <h3 ref={heading}>Propuesta de redacción</h3>
            {isOld && (
                <Notice
                    tone="warn"
                    role="status"
                    title="El guion o lo que declaras ha cambiado desde que se pidió esta propuesta"
                    body="Puede decir lo que ya has corregido, así que no se puede copiar. Toma de ella lo que te sirva."
                />
            )}
            {!isOld && <Certainty {...check} />}
            <Adapted
                adaptation={adaptation}
                disabled={disabled || isOld || !check.preserved}
                onCopy={() => decide({ accepted: true, type: "adaptation", before: text })}
            />
            <Button
                decides
                size="sm"
                variant="ghost"
                onClick={() => {
                    decide({ accepted: false, type: "adaptation", before: text });
                    onClose();
                }}
            >
                Descartar
            </Button>
        </>
    );
}

// What a text for the platform is called in an address of Publicaciones.
const publicationWords: Partial<Record<string, string>> = {
    x_thread: "hilo",
    video_caption: "texto_video",
    document: "resumen",
};

// What is copied from here nobody has reviewed.
function Reviewable({ platform }: { platform: string }) {
    const { script, flush } = useDesk();
    const goOn = useOnward();
    const begin = useAction(async () => {
        await flush();
        goOn(
            viewAddress("publicaciones", {
                nueva: publicationWords[platform] ?? platform,
                guion: script.id,
            }),
        );
    });
    return (
        <p className="muted">
            Lo que copies de aquí no se revisa ni se firma.{" "}
            <Button size="sm" busy={begin.busy} onClick={() => begin.run()}>
                Crear una publicación revisable
            </Button>
        </p>
    );
}

export function Adaptation() {
    const desk = useDesk();
    const { script, flush } = desk;
    const ai = useScriptAi("ADAPTATION", desk);
    const specs = useMethod("editorial.platform_specs", {}, { changes: [], isFleeting: true });
    const [platform, setPlatform] = useKept("plataforma", "linkedin");
    const [adapted, setAdapted] = useKept<Made<PlatformAdaptation> | null>(`adaptado ${script.id}`, null);
    const [proposal, setProposal] = useProposed<Made<Answer<"ADAPTATION">> | null>(
        `redactado ${platform} ${script.id}`,
        null,
        Boolean,
    );
    const { said, newest } = useSaid();
    const found = useFoundData();
    const lost = useMethod(
        "editorial.lost_support",
        { id: script.id },
        { changes: ["script", "claim", "source"] },
    );
    const interests = useMethod(
        "editorial.conflicts_match",
        { script_id: script.id },
        { changes: ["script", "conflict"] },
    );
    const declared = interests.data && JSON.stringify(interests.data.statements);
    const isAsDeclared = ({ coi_statements: stated }: PlatformAdaptation) =>
        declared === JSON.stringify(stated);
    const sources = useFoundReferences();
    const isSettled = lost.data?.length === 0 && found.critical.length === 0 && sources?.length === 0;
    const isOfOldScript = adapted !== null && adapted.from !== said;
    const isOld =
        isOfOldScript || (adapted !== null && declared !== undefined && !isAsDeclared(adapted.value));
    const [isSettingLimits, setIsSettingLimits] = useState(false);
    const adapt = useAction(async () => {
        // Before it is stored: what is typed meanwhile may not be in it.
        const from = newest();
        await flush();
        setAdapted({ value: await rpc("editorial.adapt", { script_id: script.id, platform }), from });
    });
    return (
        <Section
            title="Adaptar a una plataforma"
            help="Es una adaptación editorial del guion: reordena, añade tus referencias y tu declaración de conflictos, y te avisa si supera el límite. No redacta hechos nuevos ni recorta frases por su cuenta. Vellamor no publica nada."
            actions={
                <IconButton
                    size="sm"
                    icon="sliders"
                    label="Configurar límites por plataforma"
                    onClick={() => setIsSettingLimits(true)}
                />
            }
        >
            <Select
                label="Plataforma"
                placeholder={specs.data ? undefined : "Cargando…"}
                options={(specs.data ?? []).map(({ id, label, max_chars: most }) => ({
                    value: id,
                    label: most > 0 ? `${label} · ${format(most)} car.` : label,
                }))}
                value={specs.data ? platform : ""}
                onChange={({ target }) => {
                    setPlatform(target.value);
                    setAdapted(null);
                }}
            />
            <div className="vm-row">
                <Button variant="primary" busy={adapt.busy} onClick={() => adapt.run()}>
                    Adaptar
                </Button>
                {ai.isOffered && (
                    <Button
                        busy={ai.busy}
                        onClick={async () => {
                            const from = newest();
                            const value = await ai.ask({ platform });
                            if (value) setProposal({ value, from });
                        }}
                    >
                        Proponer redacción con IA
                    </Button>
                )}
            </div>
            <Reviewable platform={platform} />
            {(adapted || proposal) && (
                <Dangers lost={lost.data ?? []} found={found} sources={sources ?? []} />
            )}
            {isOld && <Outdated isScript={isOfOldScript} busy={adapt.busy} onRenew={() => adapt.run()} />}
            {proposal && (
                <Proposal
                    heading={ai.answers}
                    proposal={proposal.value}
                    isOld={proposal.from !== said || !isAsDeclared(proposal.value.adaptation)}
                    disabled={!isSettled}
                    onClose={() => setProposal(null)}
                />
            )}
            {adapted && (
                <Adapted
                    adaptation={adapted.value}
                    disabled={!isSettled || adapted.from !== said || !isAsDeclared(adapted.value)}
                />
            )}
            {isSettingLimits && specs.data && (
                <Limits
                    specs={specs.data}
                    onClose={() => {
                        setIsSettingLimits(false);
                        void specs.refetch();
                    }}
                />
            )}
        </Section>
    );
}
