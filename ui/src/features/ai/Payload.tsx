import { messageHeading } from "../../hooks/aiConsent";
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

type Props = { text: string; subject: Subject };

// The text exactly as it would leave, with what may identify somebody marked. What the program puts before it is folded
// away, since it would hide what the user came to read.
export function Payload({ text, subject }: Props) {
    const { data: findings = [] } = useFindings(subject);
    const start = Math.max(0, text.indexOf(messageHeading));
    const instructions = text.slice(0, start);
    return (
        <div className="ai-payload">
            <ScrollArea label="Texto que se enviaría" maxHeight="100%">
                {instructions && (
                    <details>
                        <summary>
                            Instrucciones que añade Vellamor ({count(start, "carácter", "caracteres")})
                        </summary>
                        <pre>
                            <Marked parts={partsOf(instructions, findings)} />
                        </pre>
                    </details>
                )}
                <pre>
                    <Marked parts={partsOf(text.slice(start), findings, [...instructions].length)} />
                </pre>
            </ScrollArea>
        </div>
    );
}
