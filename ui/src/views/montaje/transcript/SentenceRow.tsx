import { Fragment, memo } from "react";
import type { CutSuggestion } from "../../../api/contracts";
import { Button, IconButton } from "../../../kit/Button";
import { Icon } from "../../../kit/Icon";
import { names } from "../../../kit/names";
import { tooltip } from "../../../kit/Tooltip";
import { useClock } from "../clock";
import { cutReasons } from "./cutNames";
import { SentenceField } from "./SentenceField";
import type { Cuts } from "./useCuts";
import type { Run, Selection, Sentence } from "./words";

const seconds = ({ range }: CutSuggestion) =>
    `${((range.end_ns - range.start_ns) / 1e9).toFixed(1).replace(".", ",")} s`;

function CutButton({
    cut,
    isWordless,
    onClick,
}: {
    cut: CutSuggestion;
    isWordless: boolean;
    onClick: () => void;
}) {
    const what = `${cutReasons[cut.reason].one} de ${seconds(cut)}`;
    const label = cut.accepted ? `Devolver: ${what}` : `Quitar: ${what}`;
    return (
        <button
            type="button"
            className={names("transcript__cut", cut.accepted && "transcript__cut--taken")}
            aria-label={label}
            {...tooltip(label)}
            onClick={onClick}
        >
            {isWordless && <span>{seconds(cut)}</span>}
            <Icon name={cut.accepted ? "undo" : "scissors"} size={12} />
        </button>
    );
}

// What is done with a sentence. It stays the same object, so that a row is drawn anew only when it changes.
export type RowActions = {
    goTo: (word: number) => void;
    edit: (sentence: string) => void;
    endEdit: (isByKey: boolean) => void;
    correct: (sentence: string, text: string) => void;
    toggleCut: (cut: CutSuggestion) => void;
};

type Props = {
    sentence: Sentence;
    // Corrected, and not stored yet.
    corrected?: string;
    isEditing: boolean;
    // Null where nothing of it is chosen.
    selection: Selection | null;
    issueOf: Cuts["issueOf"];
    actions: RowActions;
};

export const SentenceRow = memo(function SentenceRow({
    sentence: { segment, first, runs },
    corrected,
    isEditing,
    selection,
    issueOf,
    actions,
}: Props) {
    const clock = useClock();
    const isChosen = (index: number) =>
        selection !== null &&
        index >= Math.min(selection.from, selection.to) &&
        index <= Math.max(selection.from, selection.to);

    function shownRun({ cut, isStart, words }: Run) {
        const text = words.map((word) => (
            <Fragment key={word.index}>
                <span data-word={word.index} data-chosen={isChosen(word.index) || undefined}>
                    {word.text}
                </span>{" "}
            </Fragment>
        ));
        const key = words[0]?.index ?? cut?.id;
        if (!cut) return <span key={key}>{text}</span>;
        const button = isStart && (
            <CutButton cut={cut} isWordless={words.length === 0} onClick={() => actions.toggleCut(cut)} />
        );
        if (words.length === 0) return <span key={key}>{button} </span>;
        const Text = cut.accepted ? "del" : "span";
        return (
            <span key={key} className="transcript__run">
                <span className="transcript__edge" data-edge="start_ns" data-cut={cut.id} />
                <Text className={cut.accepted ? undefined : "transcript__proposed"}>{text}</Text>
                <span className="transcript__edge" data-edge="end_ns" data-cut={cut.id} />
                {button}{" "}
            </span>
        );
    }

    const unsafe = runs.flatMap(({ cut, isStart }) => {
        const issue = cut && isStart && issueOf(cut);
        return issue ? [{ cut, ...issue }] : [];
    });
    return (
        <div className="transcript__sentence">
            <Button
                size="sm"
                variant="ghost"
                className="mono"
                tabIndex={-1}
                onClick={() => actions.goTo(first)}
            >
                {clock(segment.start_ns)}
            </Button>
            <div>
                {isEditing ? (
                    <SentenceField
                        text={corrected ?? segment.text}
                        onSave={(text) => actions.correct(segment.id, text)}
                        onClose={actions.endEdit}
                    />
                ) : (
                    <p className="transcript__words">{corrected ?? runs.map(shownRun)}</p>
                )}
                {(segment.edited || corrected) && !isEditing && (
                    <p className="transcript__edited">
                        <Icon name="pen" size={12} /> Corregido a mano
                    </p>
                )}
                {unsafe.map(({ cut, message, blocking }) => (
                    <p
                        key={cut.id}
                        className={names("transcript__unsafe", !blocking && "transcript__unsafe--asks")}
                    >
                        <Icon name={blocking ? "octagon" : "triangle"} size={14} />
                        <span>{message}</span>
                        <Button decides size="sm" onClick={() => actions.toggleCut(cut)}>
                            Devolver
                        </Button>
                    </p>
                ))}
            </div>
            <IconButton
                size="sm"
                icon="pen"
                label="Corregir la frase"
                shortcut="Intro"
                onClick={() => actions.edit(segment.id)}
            />
        </div>
    );
});
