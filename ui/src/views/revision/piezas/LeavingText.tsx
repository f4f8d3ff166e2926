import { Link } from "react-router";
import type { PieceLine, PieceTextPart } from "../../../api/contracts";
import { formatDuration } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { oneStop } from "../../../kit/listStops";
import { Panel } from "../../../kit/Page";
import { Section } from "../../../kit/Section";
import { addresses } from "../../../labels/addresses";
import { useLeavingText } from "./useLeavingText";

const parts: { part: PieceTextPart; title: string }[] = [
    { part: "SPEECH", title: "Lo que se oye" },
    { part: "SUBTITLE", title: "Subtítulos" },
    { part: "TITLE", title: "Títulos y rótulos" },
    { part: "CITATION", title: "Rótulos bibliográficos" },
];

function Lines({ piece, lines }: { piece: string; lines: PieceLine[] }) {
    return (
        <ol ref={oneStop} className="leaving-lines">
            {lines.map(({ at_ns: at, text }, index) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: two may say the same at once
                <li key={index}>
                    <Link to={addresses.pieceMoment(piece, at)}>
                        <span className="mono">{formatDuration(at)}</span>
                        <span className="sr-only"> (verlo en Montaje)</span>
                    </Link>
                    <span>{text}</span>
                </li>
            ))}
        </ol>
    );
}

// Whoever signs answers for every word of it. Each leads to its moment in the film.
export function LeavingText({ piece }: { piece: string }) {
    const found = useLeavingText(piece);
    return (
        <Panel title="Todo el texto que sale">
            <Loaded from={found} label="Reuniendo el texto…">
                {(text) =>
                    text && (
                        <div className="vm-stack">
                            <p>
                                Título: <strong>{text.title}</strong>
                            </p>
                            {parts.map(({ part, title }) => {
                                const lines = text.lines.filter((line) => line.part === part);
                                return (
                                    lines.length > 0 && (
                                        <Section key={part} title={title}>
                                            <Lines piece={piece} lines={lines} />
                                        </Section>
                                    )
                                );
                            })}
                            <Section title="Texto acompañante">
                                <p className="leaving-companion">{text.companion}</p>
                            </Section>
                        </div>
                    )
                }
            </Loaded>
        </Panel>
    );
}
