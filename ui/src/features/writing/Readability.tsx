import type { ReadabilityMetrics } from "../../api/contracts";
import { formatLength } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { Notice } from "../../kit/Notice";
import { Section } from "../../kit/Section";
import { Excerpt } from "./Excerpt";
import { type AnalysedText, useAnalysis } from "./useAnalysis";
import "./writing.css";

const MOST_SENTENCES = 6;
const MOST_TERMS = 12;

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
        <dl className="writing-figures">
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

// How easily the text is read and said.
export function Readability({ onSelect, ...analysed }: AnalysedText) {
    const analysis = useAnalysis(analysed);
    return (
        <Section title="Legibilidad">
            <Loaded from={analysis} label="Analizando el texto…">
                {({ readability, audience_notes: notes, audience_profile: profile }) => (
                    <>
                        <Figures metrics={readability} />
                        <p className="vm-section__help">{readability.disclaimer}</p>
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
                                                onSelect={() => onSelect(sentence)}
                                            />
                                        </li>
                                    ))}
                                </ul>
                            </div>
                        )}
                        {readability.technical_terms.length > 0 && (
                            <p className="writing-terms">
                                Términos detectados:{" "}
                                {readability.technical_terms.slice(0, MOST_TERMS).map(({ term }) => (
                                    <span key={term}>
                                        <mark>{term}</mark>{" "}
                                    </span>
                                ))}
                            </p>
                        )}
                    </>
                )}
            </Loaded>
        </Section>
    );
}
