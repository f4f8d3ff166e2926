import { useMemo } from "react";
import { Link } from "react-router";
import type { Script } from "../../../api/contracts";
import { FindingList } from "../../../features/privacy/FindingList";
import { FindingsPanel } from "../../../features/privacy/FindingsPanel";
import { isCriticalPending } from "../../../features/privacy/findings";
import { Readability } from "../../../features/writing/Readability";
import { Style } from "../../../features/writing/Style";
import { type AnalysedText, useAnalysis } from "../../../features/writing/useAnalysis";
import { useMethod } from "../../../hooks/useMethod";
import { count } from "../../../kit/format";
import { Notice } from "../../../kit/Notice";
import { Spinner } from "../../../kit/Progress";
import { Section } from "../../../kit/Section";
import { addresses } from "../../../labels/addresses";
import { textSeparator } from "../../../labels/privacy";
import { useDesk } from "../desk";
import { placeIn, spokenText } from "../places";
import { useFoundData, useFoundReferences } from "../useFoundData";

function MemoryNote(analysed: AnalysedText) {
    const isApplied = useAnalysis(analysed).data?.memory_applied;
    return (
        <p className="vm-section__help">
            {isApplied
                ? "Se aplican tus expresiones prohibidas y tu glosario de la memoria editorial."
                : "La memoria editorial está desactivada."}{" "}
            <Link to={addresses.profile("memoria")}>Ver memoria editorial</Link>
        </p>
    );
}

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
        title: script.title,
        text: spoken.text,
        pauses: spoken.pauses,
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
            <Style {...analysed}>
                <MemoryNote {...analysed} />
            </Style>
        </>
    );
}

export function Privacy() {
    const { hasText, scan, subject, wayTo } = useFoundData();
    const beside = useScan(textsBeside(useDesk().script));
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
            ) : scan.data && !beside.isLoading ? (
                <>
                    <FindingsPanel
                        {...subject}
                        wayTo={wayTo}
                        unseen={beside.data ? [] : ["el título y las notas"]}
                        where={beside.data?.findings.length ? "en lo que se dice" : undefined}
                    />
                    <FoundBesideText />
                </>
            ) : (
                <Spinner label="Buscando posibles datos personales…" />
            )}
        </Section>
    );
}

// None of the texts says anything of the others.
function useScan(texts: string[]) {
    const { script } = useDesk();
    return useMethod(
        "privacy.scan_text",
        { subject_type: "script", subject_id: script.id, text: texts.join(textSeparator) },
        { changes: ["privacy_finding"], isFleeting: true },
    );
}

type FoundBesideProps = { texts: string[]; title: string; where: string };

// What leaves with a script, though it stands elsewhere.
export function FoundBeside({ texts, title, where }: FoundBesideProps) {
    const { data } = useScan(texts);
    if (!data?.critical_pending) return null;
    return (
        <div className="desk-note">
            <Notice
                tone="warn"
                title={title}
                body={`${where}: ${data.findings
                    .filter(isCriticalPending)
                    .map((finding) => finding.excerpt_masked)
                    .join(", ")}.`}
            />
        </div>
    );
}

// What nobody says aloud.
function textsBeside({ title, scenes }: Pick<Script, "title" | "scenes">) {
    const texts = scenes.flatMap((scene) => [
        scene.title,
        scene.notes,
        ...scene.blocks.filter(({ kind }) => kind === "NOTE").map((block) => block.text),
    ]);
    return [title, ...texts];
}

// Files take it along.
function FoundBesideText() {
    return (
        <FoundBeside
            texts={textsBeside(useDesk().script)}
            title="El título o las notas llevan posibles datos personales"
            where="Los archivos exportados los incluyen"
        />
    );
}

// References that were typed by hand go into the files too.
function FoundInReferences() {
    const sources = useFoundReferences();
    if (!sources?.length) return null;
    return (
        <div className="desk-note">
            <Notice
                tone="warn"
                title="Una referencia escrita a mano lleva posibles datos personales"
                body="Los archivos exportados la incluyen."
                action={<Link to={addresses.source(sources[0])}>Ver la fuente</Link>}
            />
        </div>
    );
}

// Before a text leaves: what in it may tell who somebody is.
export function FoundData() {
    return (
        <>
            <FoundInText />
            <FoundBesideText />
            <FoundInReferences />
        </>
    );
}

function FoundInText() {
    const { critical, wayTo } = useFoundData();
    if (critical.length === 0) return null;
    return (
        <div className="desk-note">
            <Notice
                tone="warn"
                title={`El guion lleva ${count(critical.length, "posible dato personal", "posibles datos personales")}`}
                body={<FindingList findings={critical} canAcceptRisk wayTo={wayTo} />}
            />
        </div>
    );
}
