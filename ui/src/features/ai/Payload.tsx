import { formatHeading, messageHeading } from "../../hooks/aiConsent";
import { Disclosure } from "../../kit/Disclosure";
import { count } from "../../kit/format";
import { ScrollArea } from "../../kit/Table";
import { privacyCategories } from "../../labels/privacy";
import { isPending, type Subject, useFindings } from "../privacy/findings";
import { type Part, partsOf } from "./payloadParts";

function Marked({ parts }: { parts: Part[] }) {
    return parts.map(({ text, finding }, index) =>
        finding && isPending(finding) ? (
            // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a text have no other name
            <mark key={index} title={privacyCategories[finding.category]}>
                {text}
            </mark>
        ) : (
            text
        ),
    );
}

type FoldedProps = { summary: string; text: string; parts: Part[] };

function Folded({ summary, text, parts }: FoldedProps) {
    return (
        text && (
            <Disclosure summary={`${summary} (${count([...text].length, "carácter", "caracteres")})`}>
                <pre>
                    <Marked parts={parts} />
                </pre>
            </Disclosure>
        )
    );
}

type Props = { text: string; subject: Subject };

// The text exactly as it would leave, with what may identify somebody marked. What the program puts around it is folded
// away, since it would hide what the user came to read.
export function Payload({ text, subject }: Props) {
    const { data: findings = [] } = useFindings(subject);
    const start = Math.max(0, text.indexOf(messageHeading));
    const format = text.lastIndexOf(formatHeading);
    const end = format > start ? format : text.length;
    const shown = (from: number, to: number) => {
        const part = text.slice(from, to);
        return { text: part, parts: partsOf(part, findings, [...text.slice(0, from)].length) };
    };
    return (
        <div className="ai-payload">
            <ScrollArea label="Texto que se enviaría" maxHeight="100%">
                <Folded summary="Instrucciones que añade Vellamor" {...shown(0, start)} />
                <pre>
                    <Marked parts={shown(start, end).parts} />
                </pre>
                <Folded summary="Forma en que se pide la respuesta" {...shown(end, text.length)} />
            </ScrollArea>
        </div>
    );
}
