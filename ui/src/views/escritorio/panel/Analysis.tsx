import { useMemo } from "react";
import type { ReadabilityMetrics, StyleFinding } from "../../../api/contracts";
import { FindingsPanel } from "../../../features/privacy/FindingsPanel";
import { useMethod } from "../../../hooks/useMethod";
import { Badge } from "../../../kit/Badge";
import { formatLength } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { Notice } from "../../../kit/Notice";
import { Spinner } from "../../../kit/Progress";
import { useDesk } from "../desk";
import { placeIn, spokenText } from "../places";
import { Section } from "./Section";

const MOST_SENTENCES = 6;
const MOST_TERMS = 12;
const MOST_MATCHES = 8;
const LONGEST_EXCERPT = 70;

function useAnalysis() {
    const { script } = useDesk();
    const { scenes, audience, line_id } = script;
    const spoken = useMemo(() => spokenText({ scenes }), [scenes]);
    const { text } = spoken;
    const analysis = useMethod("editorial.analyze_text", text ? { text, audience, line_id } : null, {
        changes: ["brand_profile"],
        isFleeting: true,
    });
    return { spoken, analysis };
}

const numbers = [0, 1].map(
    (maximumFractionDigits) => new Intl.NumberFormat("es-ES", { maximumFractionDigits }),
);

function formatNumber(value: number | null, decimals: 0 | 1 = 0) {
    return value === null ? "—" : numbers[decimals].format(value);
}

type FigureProps = { label: string; value: string; note?: string | null };

function Figure({ label, value, note }: FigureProps) {
    return (
        <div>
            <dt>{label}</dt>
            <dd>
                <span className="mono">{value}</span>
                {note && <small>{note}</small>}
            </dd>
        </div>
    );
}

function Figures({ metrics }: { metrics: ReadabilityMetrics }) {
    return (
        <dl className="desk-figures">
            <Figure label="Fernández-Huerta" value={formatNumber(metrics.fernandez_huerta)} />
            <Figure
                label="Szigriszt-Pazos (INFLESZ)"
                value={formatNumber(metrics.szigriszt_pazos)}
                note={metrics.inflesz_level}
            />
            <Figure
                label="Palabras por frase"
                value={formatNumber(metrics.avg_sentence_words, 1)}
                note={`máx. ${metrics.max_sentence_words}`}
            />
            <Figure label="Términos técnicos" value={`${formatNumber(metrics.term_density * 100)} %`} />
            <Figure
                label="Duración estimada"
                value={formatLength(metrics.estimated_seconds)}
                note={`a ${metrics.pace_wpm} palabras/min`}
            />
            <Figure
                label="Palabras · frases"
                value={`${formatNumber(metrics.words)} · ${formatNumber(metrics.sentences)}`}
            />
        </dl>
    );
}

type ExcerptProps = { text: string; note?: string; onSelect: () => void };

function Excerpt({ text, note, onSelect }: ExcerptProps) {
    return (
        <button type="button" className="desk-excerpt" onClick={onSelect}>
            <span>{text}</span>
            {note && <small>{note}</small>}
        </button>
    );
}

// Shows a stretch of the analysed text in the sheet.
function useSelectPlace(spoken: ReturnType<typeof spokenText>) {
    const { sheet } = useDesk();
    return ({ char_start: start, char_end: end }: { char_start: number; char_end: number }) => {
        const place = placeIn(spoken, start, end);
        if (place) sheet.current?.select(place);
    };
}

export function Readability() {
    const { spoken, analysis } = useAnalysis();
    const select = useSelectPlace(spoken);
    if (!spoken.text)
        return (
            <p className="desk-note muted">
                Escribe algo en el guion y aquí verás su legibilidad, su duración estimada y las señales de
                estilo.
            </p>
        );
    return (
        <Section title="Legibilidad">
            <Loaded from={analysis} label="Analizando el texto…">
                {({ readability, audience_notes: notes, audience_profile: profile }) => (
                    <>
                        <Figures metrics={readability} />
                        <p className="desk-section__help">{readability.disclaimer}</p>
                        {notes.map((note) => (
                            <Notice key={note} title={note} />
                        ))}
                        {profile && notes.length === 0 && (
                            <Notice
                                tone="ok"
                                title={`Dentro de los márgenes orientativos para «${profile.label}».`}
                            />
                        )}
                        {readability.long_sentences.length > 0 && (
                            <div>
                                <h3>Frases largas para decir de un tirón</h3>
                                <ul>
                                    {readability.long_sentences.slice(0, MOST_SENTENCES).map((sentence) => (
                                        <li key={sentence.char_start}>
                                            <Excerpt
                                                text={sentence.text}
                                                note={`${sentence.words} palabras`}
                                                onSelect={() => select(sentence)}
                                            />
                                        </li>
                                    ))}
                                </ul>
                            </div>
                        )}
                        {readability.technical_terms.length > 0 && (
                            <p className="desk-terms">
                                Términos detectados:{" "}
                                {readability.technical_terms.slice(0, MOST_TERMS).map(({ term }) => (
                                    <mark key={term}>{term}</mark>
                                ))}
                            </p>
                        )}
                    </>
                )}
            </Loaded>
        </Section>
    );
}

type SignalProps = { finding: StyleFinding; onSelect: ReturnType<typeof useSelectPlace> };

function Signal({ finding, onSelect }: SignalProps) {
    return (
        <li>
            <h3>{finding.label}</h3>
            <p className="muted">{finding.explanation}</p>
            <ul>
                {finding.matches.slice(0, MOST_MATCHES).map((match) => {
                    const letters = [...match.excerpt];
                    const isLong = letters.length > LONGEST_EXCERPT;
                    return (
                        <li key={match.char_start}>
                            <Excerpt
                                text={
                                    isLong ? `${letters.slice(0, LONGEST_EXCERPT).join("")}…` : match.excerpt
                                }
                                onSelect={() => onSelect(match)}
                            />
                        </li>
                    );
                })}
            </ul>
            <p>{finding.suggestion}</p>
        </li>
    );
}

export function Style() {
    const { spoken, analysis } = useAnalysis();
    const select = useSelectPlace(spoken);
    if (!spoken.text || !analysis.data) return null;
    const { level, disclaimer, findings } = analysis.data.style;
    return (
        <Section
            title="Suena a IA"
            help={disclaimer}
            actions={<Badge tone={findings.length > 0 ? "accent" : "neutral"}>{level}</Badge>}
        >
            {findings.length === 0 ? (
                <Notice
                    tone="ok"
                    title="No se han encontrado clichés, frases huecas ni patrones repetidos."
                />
            ) : (
                <ul className="desk-signals">
                    {findings.map((finding) => (
                        <Signal key={finding.rule} finding={finding} onSelect={select} />
                    ))}
                </ul>
            )}
        </Section>
    );
}

export function Privacy() {
    const { script } = useDesk();
    const { text } = useMemo(() => spokenText(script), [script]);
    const subject = { subject_type: "script", subject_id: script.id };
    const scan = useMethod("privacy.scan_text", text ? { ...subject, text, persist: true } : null, {
        changes: [],
        isFleeting: true,
    });
    if (!text) return null;
    return (
        <Section title="Privacidad">
            {scan.error ? (
                <Notice
                    tone="warn"
                    title="No se ha podido analizar la privacidad del guion"
                    body={scan.error.message}
                    recovery={scan.error.recovery}
                />
            ) : scan.data ? (
                <FindingsPanel {...subject} />
            ) : (
                <Spinner label="Buscando posibles datos personales…" />
            )}
        </Section>
    );
}
