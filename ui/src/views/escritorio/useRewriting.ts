import { useEffect, useRef } from "react";
import type { Script } from "../../api/contracts";
import { isSame } from "../../hooks/merge";
import { notify } from "../../hooks/notify";
import { useKept } from "../../hooks/useKept";
import { useNotice } from "../../hooks/useNotice";
import { useProposed } from "../../hooks/useProposed";
import type { Desk } from "./desk";
import { type Answer, useScriptAi } from "./useScriptAi";

export type Rewrite = Answer<"REWRITE">;

export const findBlock = ({ scenes }: Pick<Script, "scenes">, id: string) =>
    scenes.flatMap(({ blocks }) => blocks).find((block) => block.id === id);

// Other words for a block. A proposal waits until the author has decided on it, wherever he is by then; it comes before
// his eyes by itself only if he was waiting for it.
export function useRewriting(
    desk: Pick<Desk, "script" | "flush" | "sheet">,
    onWaiting: (block: string) => void,
) {
    const { script, sheet } = desk;
    const ai = useScriptAi("REWRITE", desk);
    const [proposals, setProposals] = useProposed<Record<string, Rewrite>>(
        `reescrituras ${script.id}`,
        {},
        (all) => Object.keys(all).length > 0,
    );
    const [shown, setShown] = useKept<string | null>(`reescritura abierta ${script.id}`, null);
    // The block whose proposal came while the author was writing.
    const [waiting, setWaiting] = useKept<string | null>(`reescritura pendiente ${script.id}`, null);
    useNotice(
        `reescritura de ${script.id}`,
        waiting && proposals[waiting] && shown !== waiting && findBlock(script, waiting)
            ? {
                  tone: "info",
                  title: "Hay una propuesta de reescritura",
                  body: "Te espera en su bloque, sin prisa.",
                  action: { label: "Ver la propuesta", run: () => onWaiting(waiting) },
              }
            : null,
    );
    const isHere = useRef(true);
    useEffect(() => {
        isHere.current = true;
        return () => {
            isHere.current = false;
        };
    }, []);

    const written = () => sheet.current?.write(script) ?? script;

    async function ask(block: string) {
        const before = written();
        const text = findBlock(before, block)?.text.trim();
        if (!text) return notify.info("El bloque está vacío", "Escribe el texto que quieres reescribir.");
        const answer = await ai.ask({ text, block_id: block, audience: script.audience });
        if (!answer) return;
        setProposals((last) => ({ ...last, [block]: answer }));
        const isElsewhere = new URLSearchParams(window.location.search).get("guion") !== script.id;
        // Whoever is elsewhere has been told, and finds it when he comes back.
        if (isElsewhere || (isHere.current && isSame(before.scenes, written().scenes)))
            return setShown(block);
        setWaiting(block);
    }

    return {
        isOffered: ai.isOffered,
        note: ai.note,
        busy: ai.busy,
        ask,
        proposals,
        shown,
        show(block: string | null) {
            setShown(block);
            // Whoever has seen it knows where it is.
            if (block === waiting) setWaiting(null);
        },
        drop(block: string) {
            setShown(null);
            setProposals(({ [block]: _, ...others }) => others);
        },
    };
}

export type Rewriting = ReturnType<typeof useRewriting>;
