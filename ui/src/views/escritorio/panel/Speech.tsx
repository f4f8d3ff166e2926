import type { SyntheticEvent } from "react";
import type { PronunciationHint } from "../../../api/contracts";
import { useKept } from "../../../hooks/useKept";
import { Button, IconButton } from "../../../kit/Button";
import { Input } from "../../../kit/Field";
import { NumberField } from "../../../kit/NumberField";
import { Section } from "../../../kit/Section";
import { FieldsOf } from "../../../kit/unread";
import { useDesk, useSelection } from "../desk";

const empty: PronunciationHint = { term: "", say_as: "" };

// How a block is to be spoken.
export function Speech() {
    const { script, isReadOnly, sheet } = useDesk();
    const id = useSelection((selection) => selection?.block?.id);
    const pause = useSelection((selection) => selection?.block?.pause_ms);
    const pronunciation = useSelection((selection) => selection?.block?.pronunciation);
    const [draft, setDraft] = useKept(`pronunciación ${script.id}`, empty);
    if (!id || !pronunciation) return null;
    const others = (term: string) => pronunciation.filter((hint) => hint.term !== term);

    const add = (event: SyntheticEvent) => {
        event.preventDefault();
        const hint = { term: draft.term.trim(), say_as: draft.say_as.trim() };
        if (!hint.term || !hint.say_as) return;
        sheet.current?.changeBlock(id, { pronunciation: [...others(hint.term), hint] });
        setDraft(empty);
    };

    return (
        <Section title="Locución">
            <FieldsOf value={id} key={id}>
                <NumberField
                    emptyIs={0}
                    label="Pausa después del bloque (segundos)"
                    hint="Se suma a la duración estimada y se marca en el teleprompter."
                    min={0}
                    max={15}
                    step={0.5}
                    disabled={isReadOnly}
                    value={(pause ?? 0) / 1000}
                    onChange={(seconds) =>
                        sheet.current?.changeBlock(id, { pause_ms: Math.round(seconds * 1000) || null })
                    }
                />
            </FieldsOf>
            {pronunciation.length > 0 && (
                <ul className="desk-list">
                    {pronunciation.map(({ term, say_as: spoken }) => (
                        <li key={term}>
                            <span>
                                <span className="mono">{term}</span> se dice «{spoken}»
                            </span>
                            {!isReadOnly && (
                                <IconButton
                                    decides
                                    size="sm"
                                    icon="x"
                                    label={`Quitar la pronunciación de ${term}`}
                                    onClick={() =>
                                        sheet.current?.changeBlock(id, { pronunciation: others(term) })
                                    }
                                />
                            )}
                        </li>
                    ))}
                </ul>
            )}
            {!isReadOnly && (
                <form className="vm-fields" onSubmit={add}>
                    <Input
                        label="Término"
                        placeholder="iSGLT2"
                        value={draft.term}
                        onChange={({ target }) => setDraft({ ...draft, term: target.value })}
                    />
                    <Input
                        label="Cómo se dice"
                        placeholder="i ese ge ele te dos"
                        value={draft.say_as}
                        onChange={({ target }) => setDraft({ ...draft, say_as: target.value })}
                    />
                    <Button type="submit" disabled={!draft.term.trim() || !draft.say_as.trim()}>
                        Añadir
                    </Button>
                </form>
            )}
        </Section>
    );
}
