import { useMemo } from "react";
import { Link } from "react-router";
import type { LeavingLine, LeavingPart, MarkedSentence, UnnamedSource } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { queries } from "../../hooks/queries";
import { useAction } from "../../hooks/useAction";
import { Button } from "../../kit/Button";
import { formatDuration } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { oneStop } from "../../kit/listStops";
import { Notice } from "../../kit/Notice";
import { Section } from "../../kit/Section";
import { VirtualList } from "../../kit/VirtualList";
import { addresses } from "../../labels/addresses";
import { useIsUnheard } from "../claims/claims";
import { useCompanionText, useWholeText } from "./useWholeText";
import "./whole-text.css";

const sections: { parts: LeavingPart[]; title: string }[] = [
    { parts: ["TITLE"], title: "Título" },
    { parts: ["PASSAGE"], title: "Texto" },
    { parts: ["SPEECH"], title: "Lo que se oye" },
    { parts: ["SUBTITLE"], title: "Subtítulos" },
    { parts: ["CARD"], title: "Títulos y rótulos" },
    { parts: ["CITATION"], title: "Rótulos bibliográficos" },
    { parts: ["SLIDE", "LABEL", "DESCRIPTION"], title: "Láminas" },
    { parts: ["NOTES"], title: "Notas de las láminas (van en el archivo editable)" },
    { parts: ["NAME"], title: "Nombres de los archivos de las láminas" },
    { parts: ["REFERENCE"], title: "Referencias" },
    { parts: ["INTEREST"], title: "Conflictos de intereses" },
];
const isInTime = ({ part }: LeavingLine) => ["SPEECH", "SUBTITLE", "CARD", "CITATION"].includes(part);

// What is new since the last signature is marked, also for those who hear it.
function Sentences({ sentences }: { sentences: MarkedSentence[] }) {
    return sentences.map(({ text, is_new: isNew }, index) =>
        isNew ? (
            // biome-ignore lint/suspicious/noArrayIndexKey: two may say the same
            <mark key={index}>
                <span className="sr-only">Nuevo: </span>
                {text}
            </mark>
        ) : (
            text
        ),
    );
}

function Where({ piece, line }: { piece: string; line: LeavingLine }) {
    if (isInTime(line))
        return (
            <Link to={addresses.pieceMoment(piece, line.at_ns)}>
                <span className="mono">{formatDuration(line.at_ns)}</span>
                <span className="sr-only"> (verlo en Montaje)</span>
            </Link>
        );
    if (line.deck_id && line.slide_number > 0)
        return <Link to={addresses.deck(line.deck_id)}>Lám. {line.slide_number}</Link>;
    return <span />;
}

type LineProps = { piece: string; line: LeavingLine; hasPlace: boolean };

function Line({ piece, line, hasPlace }: LineProps) {
    return (
        <>
            {hasPlace && <Where piece={piece} line={line} />}
            <span>
                <Sentences sentences={line.sentences} />
            </span>
        </>
    );
}

// Of more, only those in sight are drawn.
const MOST_DRAWN = 200;
const ROW = 28;

type LinesProps = { piece: string; title: string; lines: LeavingLine[] };

function Lines({ piece, title, lines }: LinesProps) {
    const rows = useMemo(() => lines.map((line, index) => ({ line, key: String(index) })), [lines]);
    const hasPlace = lines.some((line) => isInTime(line) || line.slide_number > 0);
    const isPlain = !hasPlace || undefined;
    if (lines.length > MOST_DRAWN)
        return (
            <div className="whole-text-long">
                <VirtualList label={title} items={rows} height={ROW} keyOf={({ key }) => key}>
                    {({ line }) => (
                        <div className="whole-text-line" data-plain={isPlain}>
                            <Line {...{ piece, line, hasPlace }} />
                        </div>
                    )}
                </VirtualList>
            </div>
        );
    return (
        <ol ref={oneStop} className="whole-text-lines">
            {rows.map(({ line, key }) => (
                <li key={key} className="whole-text-line" data-plain={isPlain}>
                    <Line {...{ piece, line, hasPlace }} />
                </li>
            ))}
        </ol>
    );
}

// What backs the text and stands nowhere in it, which only its author can want otherwise.
function Unnamed({ piece, sources }: { piece: string; sources: UnnamedSource[] }) {
    const name = useAction(async () => {
        const source_ids = sources.map(({ id }) => id);
        const text = await rpc("evidence.sources_name", { piece_id: piece, source_ids });
        queries.setQueryData(["evidence.whole_text", { piece_id: piece }], text);
    });
    return (
        <Section title="Fuentes que no salen">
            <p className="muted">Respaldan lo que afirmas, pero el texto no las cita.</p>
            <ul className="whole-text-lines">
                {sources.map(({ id, reference }) => (
                    <li key={id} className="whole-text-line" data-plain>
                        {reference}
                    </li>
                ))}
            </ul>
            <Button decides icon="plus" busy={name.busy} onClick={() => name.run()}>
                {sources.length === 1 ? "Añadirla a las referencias" : "Añadirlas a las referencias"}
            </Button>
        </Section>
    );
}

// Whoever signs answers for every word of it.
export function WholeText({ piece, isFilm }: { piece: string; isFilm: boolean }) {
    const found = useWholeText(piece);
    const companion = useCompanionText(isFilm ? piece : null);
    const isUnheard = useIsUnheard(piece);
    return (
        <Loaded from={found} label="Reuniendo el texto…">
            {({ lines, unnamed_sources: unnamed, gone }) => (
                <div className="vm-stack whole-text">
                    {isUnheard && (
                        <Notice
                            tone="warn"
                            role="status"
                            title="Aquí no está lo que se oye"
                            body="La grabación no está transcrita. Transcríbela en Montaje, o escúchala entera antes de firmar."
                        />
                    )}
                    {(gone.length > 0 ||
                        lines.some(({ sentences }) => sentences.some((one) => one.is_new))) && (
                        <p className="muted">
                            Lo que ha cambiado desde la última firma está <mark>marcado</mark>.
                        </p>
                    )}
                    {sections.map(({ parts, title }) => {
                        const own = lines.filter(({ part }) => parts.includes(part));
                        return (
                            own.length > 0 && (
                                <Section key={title} title={title}>
                                    <Lines piece={piece} title={title} lines={own} />
                                </Section>
                            )
                        );
                    })}
                    {unnamed.length > 0 && <Unnamed piece={piece} sources={unnamed} />}
                    {gone.length > 0 && (
                        <Section title="Ya no sale">
                            <ul className="whole-text-lines">
                                {gone.map((sentence) => (
                                    <li key={sentence} className="whole-text-line" data-plain>
                                        <del>{sentence}</del>
                                    </li>
                                ))}
                            </ul>
                        </Section>
                    )}
                    {companion.data && (
                        <Section title="Texto acompañante">
                            <p className="whole-text-companion">{companion.data}</p>
                        </Section>
                    )}
                </div>
            )}
        </Loaded>
    );
}
