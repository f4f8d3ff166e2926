import type { DraftBlock } from "../../../api/contracts";
import { UnsupportedFigures } from "../../../features/writing/UnsupportedFigures";
import { useKept } from "../../../hooks/useKept";
import { useProposed } from "../../../hooks/useProposed";
import { Button } from "../../../kit/Button";
import { TextArea } from "../../../kit/Field";
import { focusNextEntry } from "../../../kit/focus";
import { count } from "../../../kit/format";
import { Section } from "../../../kit/Section";
import { scriptBlocks } from "../../../labels/scripts";
import { useDesk } from "../desk";
import { useDecisions, useScriptAi } from "../useScriptAi";

type Proposal = DraftBlock & { figures: string[] };

const digitsOf = (text: string) => text.replace(/[\s.,%]/g, "");
const hasFigure = (text: string, figure: string) =>
    (text.match(/\d[\d.,]*/g) ?? []).some((number) => digitsOf(number) === digitsOf(figure));

// Each with its own figures that come from nowhere, so that they go with it. One that is in none, as it was written in
// words, may be in any.
const withFigures = (blocks: DraftBlock[], figures: string[]): Proposal[] =>
    blocks.map((block) => ({
        ...block,
        figures: figures.filter(
            (figure) =>
                hasFigure(block.text, figure) || !blocks.some((other) => hasFigure(other.text, figure)),
        ),
    }));

// A first version of what is still missing, from the author's notes.
export function AssistedDraft() {
    const desk = useDesk();
    const { script, isReadOnly, sheet } = desk;
    const ai = useScriptAi("DRAFT", desk);
    const decide = useDecisions();
    const blocks = script.scenes.flatMap((scene) => scene.blocks);
    const sources = [...new Set(blocks.flatMap(({ source_ids: ids }) => ids))];
    const [typed, setTyped] = useKept<string | null>(`notas ${script.id}`, null);
    const [proposals, setProposals] = useProposed<Proposal[]>(
        `borrador ${script.id}`,
        [],
        (all) => all.length > 0,
    );
    const notes = typed ?? blocks.find(({ kind }) => kind === "NOTE")?.text ?? "";
    if (isReadOnly) return null;
    if (!ai.isOffered && proposals.length === 0) return null;
    const drop = (block: Proposal) => setProposals((last) => last.filter((other) => other !== block));
    return (
        <Section
            title="Borrador asistido"
            help={`Propone bloques a partir de tus notas. Solo puede citar las fuentes ya enlazadas en este guion (${sources.length || "ninguna"}); una propuesta que cite otra cosa se descarta entera. Verás el texto exacto antes de enviarlo.`}
        >
            <TextArea
                label="Idea o notas de partida"
                rows={3}
                value={notes}
                onChange={({ target }) => setTyped(target.value)}
            />
            <Button
                busy={ai.busy}
                disabled={!ai.isOffered || !notes.trim()}
                onClick={async () => {
                    const answer = await ai.ask({
                        text: notes,
                        audience: script.audience,
                        source_ids: sources,
                    });
                    if (answer)
                        setProposals((last) => [
                            ...withFigures(answer.blocks, answer.unsupported_numbers),
                            ...last,
                        ]);
                }}
            >
                Proponer borrador
            </Button>
            {proposals.length > 0 && (
                <>
                    <UnsupportedFigures figures={[...new Set(proposals.flatMap(({ figures }) => figures))]} />
                    <ul className="desk-entries" aria-label="Bloques propuestos" ref={ai.answers}>
                        {proposals.map((block) => (
                            <li key={`${block.kind} ${block.text}`}>
                                <p className="vm-row">
                                    <strong>{scriptBlocks[block.kind].label}</strong>
                                    <span className="muted">
                                        {block.source_ids.length > 0
                                            ? count(block.source_ids.length, "fuente", "fuentes")
                                            : "sin fuente"}
                                    </span>
                                </p>
                                <p className="desk-comment">{block.text}</p>
                                <div className="vm-row">
                                    <Button
                                        size="sm"
                                        onClick={({ currentTarget }) => {
                                            focusNextEntry(currentTarget);
                                            const { figures: _, ...own } = block;
                                            sheet.current?.insertBlock(null, own);
                                            decide({ accepted: true, type: "draft", before: block.text });
                                            drop(block);
                                        }}
                                    >
                                        Añadir al final del guion
                                    </Button>
                                    <Button
                                        decides
                                        size="sm"
                                        variant="ghost"
                                        onClick={({ currentTarget }) => {
                                            focusNextEntry(currentTarget);
                                            decide({ accepted: false, type: "draft", before: block.text });
                                            drop(block);
                                        }}
                                    >
                                        Descartar
                                    </Button>
                                </div>
                            </li>
                        ))}
                    </ul>
                </>
            )}
        </Section>
    );
}
