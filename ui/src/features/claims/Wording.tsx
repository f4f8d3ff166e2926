import type { SyntheticEvent } from "react";
import type { Claim } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { useKept } from "../../hooks/useKept";
import { Button } from "../../kit/Button";
import { Select, TextArea } from "../../kit/Field";
import { replaceTexts } from "../../kit/fieldSteps";
import { isConfirmed, isGone } from "./claims";

type Props = { claim: Claim; all: Claim[]; onChange: (claim: Claim) => void };

// For a claim whose sentence is gone: with the new one it keeps its evidence.
export function Wording({ claim, all, onChange }: Props) {
    const { id } = claim;
    const [text, setText] = useKept(`frase ${id}`, claim.text);
    const save = useAction(async () => onChange(await rpc("evidence.claim_update", { id, patch: { text } })));
    // Ids stand in the order in which they were made: what the text says instead was found later, or was taken by
    // another claim whose sentence has become one with this. Most often it has many of the same words.
    const gone = claim.findings.find(({ rule }) => rule === "CLAIM_TEXT_CHANGED")?.id ?? "";
    const words = new Set(claim.text.split(" "));
    const likeness = (other: Claim) => other.text.split(" ").filter((word) => words.has(word)).length;
    const sentences = all
        .filter((other) => !isGone(other) && !isConfirmed(other))
        .filter((other) => other.id > gone || likeness(other) * 2 > words.size)
        .sort((one, other) => likeness(other) - likeness(one));
    function submit(event: SyntheticEvent<HTMLElement>) {
        event.preventDefault();
        // This form goes; the claim stays.
        event.currentTarget.closest("li")?.querySelector("button")?.focus();
        void save.run();
    }
    return (
        <form className="vm-stack" onSubmit={submit}>
            {sentences.length > 0 && (
                <Select
                    label="La frase nueva"
                    hint="La afirmación conserva sus fuentes y tus notas."
                    placeholder="Elige la frase que la sustituye…"
                    options={sentences.map(({ id, text }) => ({ value: id, label: text }))}
                    value={sentences.find((other) => other.text === text)?.id ?? ""}
                    onChange={({ target }) =>
                        replaceTexts(() =>
                            setText(sentences.find((other) => other.id === target.value)?.text ?? text),
                        )
                    }
                />
            )}
            <TextArea
                label="Texto de la afirmación"
                rows={2}
                value={text}
                onChange={({ target }) => setText(target.value)}
            />
            <div className="vm-row">
                <Button type="submit" busy={save.busy} disabled={!text.trim() || text.trim() === claim.text}>
                    Guardar la frase nueva
                </Button>
            </div>
        </form>
    );
}
