import { useEffect, useRef, useState } from "react";
import { createStore } from "zustand/vanilla";
import type { Script, ScriptComment } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { GivenWay } from "../../features/writing/givenWay";
import { isSame, merge } from "../../hooks/merge";
import { notify } from "../../hooks/notify";
import { useDocument } from "../../hooks/useDocument";
import { useMethod } from "../../hooks/useMethod";
import { joinedState } from "./sheet/stored";
import type { SheetHandle, SheetPlace, SheetSelection } from "./sheet/types";

// How long it takes to say them is counted with every save.
const wordsOf = ({ scenes }: Script) => scenes.map(({ estimated_seconds: _, ...scene }) => scene);

const textsOf = ({ scenes }: Script) =>
    new Map(scenes.flatMap(({ blocks }) => blocks.map(({ id, text }) => [id, text])));

const noComments: ScriptComment[] = [];

// Where the user was writing in each script.
const places = new Map<string, SheetPlace>();

// For a script that is about to be opened.
export function beginAt(script: string, block: string) {
    places.set(script, { id: block, start: 0, end: 0 });
}

// Where its text begins: what it was made from stands above that, as a note, and isn't read aloud.
export function firstBlock({ scenes }: Script) {
    const blocks = scenes.flatMap((scene) => scene.blocks);
    return blocks.find(({ kind }) => kind !== "NOTE") ?? blocks[0];
}

function firstPlace(script: Script): SheetPlace | undefined {
    const block = firstBlock(script);
    return block && { id: block.id, start: 0, end: 0 };
}

// The stored script together with the sheet, which holds its text while it is open.
export function useOpenScript(id: string) {
    const sheet = useRef<SheetHandle>(null);
    const [selection] = useState(() => createStore<SheetSelection | null>(() => null));

    const [givenWay] = useState(() => new GivenWay());

    const document = useDocument("script", id, {
        load: () => rpc("store.script", { id }),
        save: (script) => rpc("editorial.script_save", { script }),
        isStored: (reply): reply is Script => reply !== null,
        async onLost() {
            await rpc("editorial.script_snapshot", { id, summary: "Lo escrito en otra ventana" });
            notify.warn(
                "Otra ventana ha cambiado el mismo párrafo",
                "Se queda lo que has escrito aquí. Lo otro está en las versiones del guion.",
            );
        },
        join(before, mine, theirs, onLost) {
            // How it looks is one long text, in which both have always changed something.
            const withoutLook = (script: Script) => ({ ...script, editor_state: null });
            const joined = merge(withoutLook(before), withoutLook(mine), withoutLook(theirs), onLost);
            const editor_state = joinedState(
                { ...joined, editor_state: mine.editor_state },
                theirs.editor_state,
            );
            return { ...joined, editor_state };
        },
        onTaken(before, now) {
            if (isSame(wordsOf(before), wordsOf(now))) return;
            sheet.current?.take(before, now);
            givenWay.take({ kind: "script", id, title: now.title }, textsOf(before), textsOf(now));
        },
    });
    useEffect(() => {
        if (document.data) givenWay.begin(textsOf(document.data));
    }, [givenWay, document.data]);

    // Waited for, since their marks move the text.
    const comments = useMethod("editorial.comments", { id }, { changes: ["script_comment"] });
    const isReady = document.data !== undefined && !comments.isPending;

    // Whoever opens a script writes on where he was.
    // biome-ignore lint/correctness/useExhaustiveDependencies: once for each sheet
    useEffect(() => {
        const handle = sheet.current;
        if (!handle || !document.data) return;
        const elsewhere = "input, textarea, select, dialog *";
        const place = places.get(id) ?? firstPlace(document.data);
        if (place && !window.document.activeElement?.matches(elsewhere)) handle.select(place);
        return () => {
            const last = handle.place();
            if (last) places.set(id, last);
        };
    }, [id, isReady]);

    return {
        document,
        comments: comments.data ?? noComments,
        commentsError: comments.error,
        isReady,
        sheet,
        selection,
    };
}

export type OpenScriptState = ReturnType<typeof useOpenScript>;
