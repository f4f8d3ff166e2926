import {
    CONTROLLED_TEXT_INSERTION_COMMAND,
    DELETE_CHARACTER_COMMAND,
    FORMAT_TEXT_COMMAND,
    INSERT_PARAGRAPH_COMMAND,
    UNDO_COMMAND,
} from "lexical";
import { expect, test } from "vitest";
import type { Scene, Script, ScriptBlock } from "../../../api/contracts";
import { merge } from "../../../hooks/merge";
import { $copy, $cut, $select } from "./editing";
import { openEditor } from "./editor";
import { handleOf } from "./handle";
import type { Line } from "./nodes";
import type { Passage } from "./passages";
import { joinedState } from "./stored";

function block(id: string, text: string, more: Partial<ScriptBlock> = {}): ScriptBlock {
    const links = { claim_ids: [], source_ids: [], pause_ms: null, pronunciation: [] };
    return { id, kind: "FREE", text, ...links, ...more };
}

function scene(id: string, title: string, blocks: ScriptBlock[]): Scene {
    return { id, title, blocks, notes: `De ${id}`, estimated_seconds: 1 };
}

const withText = (script: Script, id: string, text: string): Script => ({
    ...script,
    scenes: script.scenes.map((one) => ({
        ...one,
        blocks: one.blocks.map((other) => (other.id === id ? { ...other, text } : other)),
    })),
});

const scriptOf = (scenes: Scene[], editor_state: string | null = null) =>
    ({ scenes, editor_state }) as Script;

// Someone who writes without a screen.
class Writer {
    readonly sheet;
    clipboard: Passage[] = [];

    constructor(readonly script: Script) {
        this.sheet = openEditor(script);
    }

    do(work: () => void) {
        this.sheet.editor.update(work, { discrete: true });
    }

    // By the ids of the lines.
    select(first: string, start: number, last = first, end = start) {
        this.do(() => $select(this.sheet.$find(first) as Line, start, end, this.sheet.$find(last) as Line));
    }

    press(key: "Enter" | "Backspace" | "Delete") {
        const { editor } = this.sheet;
        this.do(() => {
            if (key === "Enter") editor.dispatchCommand(INSERT_PARAGRAPH_COMMAND, undefined);
            else editor.dispatchCommand(DELETE_CHARACTER_COMMAND, key === "Backspace");
        });
    }

    type(text: string) {
        this.do(() => this.sheet.editor.dispatchCommand(CONTROLLED_TEXT_INSERTION_COMMAND, text));
    }

    copy() {
        this.do(() => {
            this.clipboard = JSON.parse(JSON.stringify($copy()));
        });
    }

    cut() {
        this.copy();
        this.do($cut);
    }

    paste(passages = this.clipboard) {
        this.do(() => this.sheet.$paste(passages));
    }

    undo() {
        this.sheet.editor.dispatchCommand(UNDO_COMMAND, undefined);
    }

    get stored() {
        return this.sheet.editor.read(this.sheet.$writer)(this.script);
    }

    // "# title" or "id KIND text [what belongs to it]"; ids given here are short, new ones read "new".
    get lines() {
        const name = (id: string) => (id.length > 2 ? "new" : id);
        return this.stored.scenes.flatMap((scene) => [
            `# ${name(scene.id)} ${scene.title}`,
            ...scene.blocks.map(({ id, kind, text, source_ids, claim_ids, pause_ms }) => {
                const links = [...source_ids, ...claim_ids, pause_ms].filter((link) => link !== null);
                return [name(id), kind, text, links.length && `[${links}]`].filter(Boolean).join(" ");
            }),
        ]);
    }
}

const sal = block("a", "La sal", { kind: "THESIS", source_ids: ["s1"], claim_ids: ["c1"], pause_ms: 500 });
const agua = block("b", "El agua", { source_ids: ["s2"], claim_ids: ["c2"] });
const fin = block("c", "Fin", { kind: "CLOSING" });
const LA_SAL = "a THESIS La sal [s1,c1,500]";
const EL_AGUA = "b FREE El agua [s2,c2]";

type Case = [what: string, work: (writer: Writer) => void, lines: string[]];
const cases: Case[] = [
    [
        "Enter at the start leaves the statement as it is, below the empty line",
        (writer) => {
            writer.select("b", 0);
            writer.press("Enter");
        },
        ["# e1 Uno", LA_SAL, "new FREE", EL_AGUA, "# e2 Dos", "c CLOSING Fin"],
    ],
    [
        "Enter within a statement begins a new one",
        (writer) => {
            writer.select("a", 2);
            writer.press("Enter");
        },
        ["# e1 Uno", "a THESIS La [s1,c1,500]", "new FREE  sal", EL_AGUA, "# e2 Dos", "c CLOSING Fin"],
    ],
    [
        "joined statements have the sources of both",
        (writer) => {
            writer.select("b", 0);
            writer.press("Backspace");
        },
        ["# e1 Uno", "a THESIS La salEl agua [s1,s2,c1,500]", "# e2 Dos", "c CLOSING Fin"],
    ],
    [
        "an empty line above a statement goes without a trace",
        (writer) => {
            writer.select("a", 0, "a", 6);
            writer.press("Delete");
            writer.press("Delete");
        },
        ["# e1 Uno", EL_AGUA, "# e2 Dos", "c CLOSING Fin"],
    ],
    [
        "a copy above the original is another statement, without its claims",
        (writer) => {
            writer.select("b", 0, "b", 7);
            writer.copy();
            writer.select("a", 0);
            writer.press("Enter");
            writer.select(writer.stored.scenes[0].blocks[0].id, 0);
            writer.paste();
        },
        ["# e1 Uno", "new FREE El agua [s2]", LA_SAL, EL_AGUA, "# e2 Dos", "c CLOSING Fin"],
    ],
    [
        "what is cut takes everything along, once",
        (writer) => {
            writer.select("a", 0, "b", 7);
            writer.cut();
            writer.select("c", 3);
            writer.paste();
            writer.paste();
        },
        [
            "# e1 Uno",
            "new FREE",
            "# e2 Dos",
            "c CLOSING Fin",
            LA_SAL,
            EL_AGUA,
            "new THESIS La sal [s1,500]",
            "new FREE El agua [s2]",
        ],
    ],
    [
        "what was copied in another script has no claims here",
        (writer) => {
            const { text, ...state } = block("z", "El aceite", { source_ids: ["s3"], claim_ids: ["c3"] });
            writer.select("c", 0, "c", 3);
            writer.cut();
            writer.paste([{ runs: [{ text, format: 0 }], parts: [{ start: 0, end: text.length, state }] }]);
        },
        ["# e1 Uno", LA_SAL, EL_AGUA, "# e2 Dos", "new FREE El aceite [s3]"],
    ],
    [
        "a selection over several statements leaves each what its text needs",
        (writer) => {
            writer.select("a", 2, "b", 2);
            writer.type("s aguas d");
        },
        ["# e1 Uno", "a THESIS Las aguas d agua [s1,s2,c1,500]", "# e2 Dos", "c CLOSING Fin"],
    ],
    [
        "a title and a statement never become one",
        (writer) => {
            writer.select("a", 0);
            writer.press("Backspace");
            writer.select("e1", 1, "a", 3);
            writer.press("Delete");
        },
        ["# e1 U", "a THESIS sal [s1,c1,500]", EL_AGUA, "# e2 Dos", "c CLOSING Fin"],
    ],
    [
        "a title that is joined to the text above becomes a statement",
        (writer) => {
            writer.select("e2", 0);
            writer.press("Backspace");
        },
        ["# e1 Uno", LA_SAL, EL_AGUA, "new FREE Dos", "c CLOSING Fin"],
    ],
    [
        "without the first title, its blocks stay in its scene",
        (writer) => {
            writer.select("e1", 0, "e1", 3);
            writer.press("Delete");
            writer.press("Delete");
        },
        ["# e1 Escena 1", LA_SAL, EL_AGUA, "# e2 Dos", "c CLOSING Fin"],
    ],
    [
        "text above the first title is a scene of its own",
        (writer) => {
            writer.select("e1", 0);
            writer.press("Enter");
        },
        ["# new Escena 1", "new FREE", "# e1 Uno", LA_SAL, EL_AGUA, "# e2 Dos", "c CLOSING Fin"],
    ],
];

test.each(cases)("%s", (_what, work, lines) => {
    const script = scriptOf([scene("e1", "Uno", [sal, agua]), scene("e2", "Dos", [fin])]);
    const writer = new Writer(script);
    const before = writer.lines;
    work(writer);
    expect(writer.lines).toEqual(lines);
    // The stored text opens as it was left.
    expect(new Writer(writer.stored).stored).toEqual(writer.stored);
    for (let step = 0; step < 9; step++) writer.undo();
    expect(writer.lines).toEqual(before);
});

test("a text opens with its formatting, unless it was changed elsewhere", () => {
    const bold = (script: Script) =>
        new Writer(script).stored.editor_state?.match(/"text":"sal","format":1/)?.length;
    const writer = new Writer(scriptOf([scene("e1", "Uno", [sal])]));
    writer.select("a", 3, "a", 6);
    writer.do(() => writer.sheet.editor.dispatchCommand(FORMAT_TEXT_COMMAND, "bold"));
    expect(bold(writer.stored)).toBe(1);
    // Without a title above it, too.
    writer.select("e1", 0, "e1", 3);
    writer.press("Delete");
    writer.press("Delete");
    const { stored } = writer;
    expect(stored.scenes[0]).toMatchObject({ id: "e1", title: "Escena 1", notes: "De e1" });
    expect(bold(stored)).toBe(1);
    stored.scenes[0].blocks[0].text = "La sal.";
    expect(bold(stored)).toBeUndefined();
});

test("what others have written comes in around the caret, with its formatting", () => {
    const writer = new Writer(
        scriptOf([scene("e1", "Uno", [block("a", "Sal"), block("b", "Agua"), block("c", "Pan")])]),
    );
    const other = new Writer(writer.stored);
    other.select("a", 0, "a", 3);
    other.do(() => other.sheet.editor.dispatchCommand(FORMAT_TEXT_COMMAND, "bold"));
    other.select("a", 3);
    other.type(" marina");
    other.select("c", 3);
    other.press("Enter");
    other.type("Vino");
    const before = writer.stored;
    // Meanwhile, the first one goes on.
    writer.select("b", 4);
    writer.type(" fría");
    const mine = writer.stored;
    const joined = {
        ...merge(
            { ...before, editor_state: null },
            { ...mine, editor_state: null },
            { ...other.stored, editor_state: null },
        ),
        editor_state: mine.editor_state,
    };
    const now = { ...joined, editor_state: joinedState(joined, other.stored.editor_state) };
    handleOf(writer.sheet).take(mine, now);
    writer.type(" y clara");
    expect(writer.stored.scenes[0].blocks.map(({ text }) => text)).toEqual([
        "Sal marina",
        "Agua fría y clara",
        "Pan",
        "Vino",
    ]);
    expect(writer.stored.editor_state).toContain('"text":"Sal marina","format":1');

    // In the caret's own line too.
    handleOf(writer.sheet).take(writer.stored, withText(writer.stored, "b", "El agua fría y clara"));
    writer.type(".");
    expect(writer.stored.scenes[0].blocks[1].text).toBe("El agua fría y clara.");
    // A step back takes nothing of the others away.
    writer.undo();
    writer.undo();
    expect(writer.stored.scenes[0].blocks[0].text).toBe("Sal marina");
});

// The same numbers for the same seed.
function randomFrom(seed: number) {
    let state = seed;
    return (below: number) => {
        state = (Math.imul(state ^ (state >>> 15), 0x2c1b3c6d) + 0x9e3779b9) | 0;
        return ((state ^ (state >>> 13)) >>> 0) % below;
    };
}

// Each statement is written in signs of its own, so that it can be recognised wherever it went.
const statements = ["αβγδεζηθ", "абвгдежз", "ァィゥェォカキク", "أبتثجحخد"];
const sourceOf = (statement: string) => `fuente de ${statement}`;

function anyKey(writer: Writer, random: (below: number) => number) {
    const lines = writer.stored.scenes.flatMap(({ id, title, blocks }, index) => [
        ...(index || title !== "Escena 1" ? [{ id, text: title }] : []),
        ...blocks,
    ]);
    const first = random(lines.length);
    const isOneLine = random(4) > 0;
    const last = isOneLine ? first : Math.min(first + random(3), lines.length - 1);
    const places = [random(lines[first].text.length + 1), random(lines[last].text.length + 1)];
    // Most often nothing is selected, or a whole line.
    const [start, end] = [
        () => [0, lines[last].text.length],
        () => (isOneLine ? places.sort((one, other) => one - other) : places),
        () => [places[0], isOneLine ? places[0] : places[1]],
        () => [0, isOneLine ? 0 : places[1]],
    ][random(4)]();
    writer.select(lines[first].id, start, lines[last].id, end);
    // Within a text, the browser finds out what one sign is.
    const isInText = first === last && start === end && start > 0;
    const keys = [
        () => writer.type("abc xyz".slice(random(6))),
        () => writer.press("Enter"),
        () => writer.press("Enter"),
        () => (isInText ? writer.type("n") : writer.press("Backspace")),
        () => writer.copy(),
        () => writer.cut(),
        () => writer.paste(),
        () => writer.paste(),
        () => writer.undo(),
    ];
    keys[random(keys.length)]();
}

function expectWhole({ stored }: Writer) {
    const blocks = stored.scenes.flatMap((scene) => scene.blocks);
    const ids = [...stored.scenes, ...blocks].map(({ id }) => id);
    expect(new Set(ids).size).toBe(ids.length);
    expect(ids).not.toContain("");
    for (const statement of statements)
        for (const { text, source_ids } of blocks)
            if (text.includes(statement)) expect(source_ids).toContain(sourceOf(statement));
    expect(new Writer(stored).stored).toEqual(stored);
}

test("whatever is done to a text, its sources stay with it", () => {
    const seeds = Array.from({ length: Number(process.env.SERIES ?? 50) }, (_, seed) => seed);
    for (const seed of seeds) {
        const random = randomFrom(seed + 1);
        const blocks = statements.map((text, index) =>
            block(`${index}`, text, { source_ids: [sourceOf(text)], claim_ids: [`c${index}`] }),
        );
        const writer = new Writer(
            scriptOf([scene("e1", "Uno", blocks.slice(0, 2)), scene("e2", "Dos", blocks.slice(2))]),
        );
        const before = writer.stored;
        const steps: string[][] = [];
        for (let step = 0; step < 30; step++) {
            anyKey(writer, random);
            steps.push(writer.lines);
            try {
                expectWhole(writer);
            } catch (failure) {
                throw new Error(`series ${seed}: ${JSON.stringify(steps.slice(-3), null, 1)}`, {
                    cause: failure,
                });
            }
        }
        for (let step = 0; step < 40; step++) writer.undo();
        expect(writer.stored, `series ${seed}`).toEqual(before);
    }
});
