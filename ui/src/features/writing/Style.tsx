import type { ReactNode } from "react";
import type { StyleFinding } from "../../api/contracts";
import { Badge } from "../../kit/Badge";
import { Notice } from "../../kit/Notice";
import { Section } from "../../kit/Section";
import { Excerpt } from "./Excerpt";
import { type AnalysedText, useAnalysis } from "./useAnalysis";
import "./writing.css";

const MOST_MATCHES = 8;
const LONGEST_EXCERPT = 70;

type SignalProps = { finding: StyleFinding } & Pick<AnalysedText, "onSelect">;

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

// What sounds as if nobody had written it.
export function Style({ onSelect, children, ...analysed }: AnalysedText & { children?: ReactNode }) {
    const analysis = useAnalysis(analysed);
    if (!analysis.data) return null;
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
                <ul className="writing-signals">
                    {findings.map((finding) => (
                        <Signal key={finding.rule} finding={finding} onSelect={onSelect} />
                    ))}
                </ul>
            )}
            {children}
        </Section>
    );
}
