import { useMemo } from "react";
import { FindingsPanel } from "../../../features/privacy/FindingsPanel";
import { Readability } from "../../../features/writing/Readability";
import { Style } from "../../../features/writing/Style";
import type { AnalysedText } from "../../../features/writing/useAnalysis";
import { Notice } from "../../../kit/Notice";
import { Spinner } from "../../../kit/Progress";
import { Section } from "../../../kit/Section";
import { useDesk } from "../desk";
import { placeIn, spokenText } from "../places";
import { useFoundData } from "../useFoundData";

export function TextAnalysis() {
    const { script, sheet } = useDesk();
    const { scenes, audience, line_id: line } = script;
    const spoken = useMemo(() => spokenText({ scenes }), [scenes]);
    if (!spoken.text)
        return (
            <p className="desk-note muted">
                Escribe algo en el guion y aquí verás su legibilidad, su duración estimada y las señales de
                estilo.
            </p>
        );
    const analysed: AnalysedText = {
        text: spoken.text,
        audience,
        line,
        onSelect({ char_start: start, char_end: end }) {
            const place = placeIn(spoken, start, end);
            if (place) sheet.current?.select(place);
        },
    };
    return (
        <>
            <Readability {...analysed} />
            <Style {...analysed} />
        </>
    );
}

export function Privacy() {
    const { hasText, scan, subject, wayTo } = useFoundData();
    if (!hasText) return null;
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
                <FindingsPanel {...subject} wayTo={wayTo} />
            ) : (
                <Spinner label="Buscando posibles datos personales…" />
            )}
        </Section>
    );
}
