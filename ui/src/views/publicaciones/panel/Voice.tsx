import { Link } from "react-router";
import type { HookScore } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { DiscardProposal } from "../../../features/writing/DiscardProposal";
import { Readability } from "../../../features/writing/Readability";
import { Style } from "../../../features/writing/Style";
import { type AnalysedText, useAnalysis } from "../../../features/writing/useAnalysis";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { useSettled } from "../../../hooks/useSettled";
import { Badge } from "../../../kit/Badge";
import { Button } from "../../../kit/Button";
import { Loaded } from "../../../kit/Loaded";
import { Notice } from "../../../kit/Notice";
import { Section } from "../../../kit/Section";
import { originOf } from "../../../labels/proposals";
import { engineOf, isOffered, useDesk } from "../editor/desk";
import { joinedText, placeIn } from "../text/joined";
import { placeOpening } from "../text/units";

const PAUSE = 500;

function useAnalysed(): AnalysedText {
    const { draft, editing } = useDesk();
    const units = useSettled(draft.units, PAUSE);
    return {
        title: draft.title,
        text: joinedText(units),
        audience: draft.audience,
        line: draft.line_id,
        onSelect({ char_start: start }) {
            const place = placeIn(units, start);
            if (place) editing.goTo(place);
        },
    };
}

export function BrandVoice() {
    const analysed = useAnalysed();
    const analysis = useAnalysis(analysed);
    return (
        <Section title="Voz de marca">
            {!analysed.text.trim() ? (
                <p className="muted">Escribe el texto para compararlo con tu voz de marca.</p>
            ) : (
                <Loaded from={analysis} label="Analizando el texto…">
                    {({ style, memory_applied: isLearned, has_forbidden: hasForbidden }) => {
                        const avoided = style.findings.find(({ rule }) => rule === "FORBIDDEN_EXPRESSION");
                        return (
                            <>
                                {avoided ? (
                                    <Notice
                                        tone="warn"
                                        title="Usa expresiones que tu voz de marca evita"
                                        body={avoided.matches.map(({ excerpt }) => `«${excerpt}»`).join(" ")}
                                    />
                                ) : (
                                    <p>
                                        {hasForbidden
                                            ? "No aparece ninguna de las expresiones que evitas."
                                            : "No has anotado ninguna expresión que quieras evitar."}
                                    </p>
                                )}
                                <p className="vm-section__help">
                                    Las expresiones propias y prohibidas se definen en{" "}
                                    <Link to="/perfil">Perfil › Voz de marca</Link>
                                    {isLearned ? " y en tu memoria editorial." : "."}
                                </p>
                            </>
                        );
                    }}
                </Loaded>
            )}
        </Section>
    );
}

export function Clarity() {
    const analysed = useAnalysed();
    if (!analysed.text.trim()) return null;
    return (
        <>
            <Readability {...analysed} />
            <Style {...analysed} />
        </>
    );
}

const origins: Record<string, string> = { template: "Plantilla local", user: "Tuya" };

type ScoreProps = { score: HookScore; isOwn?: boolean; onUse?: () => void; onDiscard?: () => void };

function Score({ score, isOwn, onUse, onDiscard }: ScoreProps) {
    return (
        <li>
            <p>{score.text}</p>
            <p className="muted">
                Claridad {Math.round(score.clarity)} ·{" "}
                {isOwn ? "Tu apertura actual" : (origins[score.origin] ?? originOf(score.origin))}{" "}
                {score.misleading && <Badge tone="warn">Puede resultar engañosa</Badge>}
            </p>
            <p className="vm-section__help">{score.reasons.join(" ")}</p>
            <div className="vm-row">
                {onUse && (
                    <Button size="sm" disabled={score.misleading} onClick={onUse}>
                        Usar como apertura
                    </Button>
                )}
                {onDiscard && <DiscardProposal onDiscard={onDiscard} />}
            </div>
        </li>
    );
}

export function Opening() {
    const { draft, check, measured, editing, isReadOnly, ai } = useDesk();
    const { id } = draft.stored.piece;
    const [byRules, setByRules] = useKept<HookScore[] | null>(`aperturas ${id}`, null);
    const generate = useAction(async () => {
        setByRules(
            await rpc("editorial.hooks_generate", {
                topic: draft.title,
                thesis: joinedText(draft.units).split("\n")[0],
                audience: draft.audience,
            }),
        );
    });
    const proposed = [...ai.openings, ...(byRules ?? [])];
    function use(opening: string) {
        editing.edit("Colocar una apertura", (units) => placeOpening(units, opening));
        ai.dropOpening(opening);
        notify.ok("Apertura colocada", "Revisa cómo enlaza con el resto del texto.");
    }
    return (
        <Section
            title="Apertura"
            help="Se puntúan por claridad, no por viralidad. Las alternativas por reglas reutilizan el título y tu primera frase: no añaden datos."
        >
            {check?.opening ? (
                <ul className="pub-openings">
                    <Score score={check.opening} isOwn />
                </ul>
            ) : (
                <p className="muted">
                    La claridad de la apertura se puntúa en cuanto haya una primera frase.
                </p>
            )}
            <div className="vm-row">
                <Button disabled={!draft.title.trim()} busy={generate.busy} onClick={() => generate.run()}>
                    Alternativas por reglas
                </Button>
                {isOffered(ai.status, "HOOKS") && (
                    <Button
                        busy={ai.busy}
                        disabled={measured.units === 0}
                        onClick={() => void ai.ask({ kind: "HOOKS" })}
                    >
                        Proponer con {engineOf(ai.status)}…
                    </Button>
                )}
            </div>
            {byRules?.length === 0 && (
                <p className="muted">No hay alternativas: ponle un título a la pieza.</p>
            )}
            {proposed.length > 0 && (
                <ul className="pub-openings" ref={ai.answers}>
                    {proposed.map((score) => (
                        <Score
                            key={`${score.origin} ${score.text}`}
                            score={score}
                            onUse={isReadOnly ? undefined : () => use(score.text)}
                            onDiscard={
                                ai.openings.includes(score) ? () => ai.dropOpening(score.text) : undefined
                            }
                        />
                    ))}
                </ul>
            )}
        </Section>
    );
}
