import { useState } from "react";
import type { HookScore, Script } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { DiscardProposal } from "../../../features/writing/DiscardProposal";
import { useAction } from "../../../hooks/useAction";
import { useDraft } from "../../../hooks/useDraft";
import { useKept } from "../../../hooks/useKept";
import { useProposed } from "../../../hooks/useProposed";
import { Button } from "../../../kit/Button";
import { Input, TextArea } from "../../../kit/Field";
import { comeIntoView, focusNextEntry } from "../../../kit/focus";
import { count } from "../../../kit/format";
import { Notice } from "../../../kit/Notice";
import { Section } from "../../../kit/Section";
import { say } from "../../../kit/say";
import { originOf } from "../../../labels/proposals";
import { useDesk } from "../desk";
import { type Made, useSaid } from "../useSaid";
import { useDecisions, useScriptAi } from "../useScriptAi";

const blocksOf = ({ scenes }: Script) => scenes.flatMap(({ blocks }) => blocks);

// Puts a hook where the script has its own.
function usePlaceHook() {
    const { script, sheet } = useDesk();
    const decide = useDecisions();
    return (text: string) => {
        const written = sheet.current?.write(script) ?? script;
        const hook = blocksOf(written).find(({ kind }) => kind === "HOOK");
        // The sources and claims of the one before say nothing of this one.
        if (hook) sheet.current?.changeBlock(hook.id, { text, source_ids: [], claim_ids: [] });
        else sheet.current?.insertFirst({ kind: "HOOK", text });
        decide({ accepted: true, type: "hook", before: text });
    };
}

const tellProposed = (hooks: HookScore[]) =>
    say(count(hooks.length, "gancho propuesto", "ganchos propuestos"));

type ItemProps = { hook: HookScore; isOld?: boolean; onUse: () => void; onDiscard: () => void };

function Hook({ hook, isOld, onUse, onDiscard }: ItemProps) {
    const { isReadOnly } = useDesk();
    return (
        <li>
            <p>{hook.text}</p>
            {hook.misleading && (
                <Notice
                    tone="block"
                    title="Puede resultar engañoso"
                    body="Revisa los motivos antes de usarlo."
                />
            )}
            <p className="muted">
                <span title="Claridad (0–100)">Claridad {Math.round(hook.clarity)}</span> ·{" "}
                {originOf(hook.origin)}
            </p>
            {hook.reasons.length > 0 && (
                <ul className="desk-reasons">
                    {hook.reasons.map((reason) => (
                        <li key={reason}>{reason}</li>
                    ))}
                </ul>
            )}
            <div className="vm-row">
                <Button
                    size="sm"
                    disabled={isReadOnly || hook.misleading || isOld}
                    onClick={({ currentTarget }) => {
                        focusNextEntry(currentTarget);
                        onUse();
                    }}
                >
                    Usar como gancho
                </Button>
                <DiscardProposal onDiscard={onDiscard} />
            </div>
        </li>
    );
}

export function Hooks() {
    const desk = useDesk();
    const { script, sheet, flush } = desk;
    const ai = useScriptAi("HOOKS", desk);
    const decide = useDecisions();
    const place = usePlaceHook();
    const [typed, setTyped] = useKept<string | null>(`tema ${script.id}`, null);
    const [hooks, setHooks] = useProposed<Made<HookScore>[]>(`ganchos ${script.id}`, [], (all) =>
        all.some(({ value }) => value.origin !== "template"),
    );
    const { said, newest } = useSaid();
    const old = hooks.filter(({ from }) => from !== said);
    const topic = typed ?? script.title;
    const generate = useAction(async () => {
        // With every letter, and known by what it says now: it may change before the answer is there.
        const blocks = blocksOf(sheet.current?.write(script) ?? script);
        const from = newest();
        await flush();
        const thesis = blocks.find(({ kind }) => kind === "THESIS")?.text ?? "";
        const opening = blocks.find(({ kind, text }) => kind !== "NOTE" && text.trim())?.text ?? "";
        const found = await rpc("editorial.hooks_generate", {
            topic,
            thesis,
            opening,
            audience: script.audience,
        });
        tellProposed(found);
        // What an AI has proposed waits until the author decides.
        setHooks((last) => [
            ...last.filter(({ value }) => value.origin !== "template"),
            ...found.map((value) => ({ value, from })),
        ]);
    });
    const drop = (text: string) => setHooks((last) => last.filter(({ value }) => value.text !== text));
    function use(text: string) {
        const before = newest();
        place(text);
        const after = newest();
        // That another hook stands there now makes the rest no older.
        setHooks((last) => last.map((made) => (made.from === before ? { ...made, from: after } : made)));
        drop(text);
    }
    return (
        <Section
            title="Ganchos alternativos"
            help="Se puntúan por claridad, no por viralidad. Las plantillas locales reutilizan tu tema y tu tesis: no añaden datos ni promesas."
        >
            <Input
                label="Tema de la pieza"
                value={topic}
                onChange={({ target }) => setTyped(target.value)}
                onEnter={() => topic.trim() && generate.run()}
            />
            <div className="vm-row">
                <Button
                    variant="primary"
                    busy={generate.busy}
                    disabled={!topic.trim()}
                    onClick={() => generate.run()}
                >
                    Generar por reglas
                </Button>
                {ai.isOffered && (
                    <Button
                        busy={ai.busy}
                        onClick={async () => {
                            const from = newest();
                            const answer = await ai.ask({ topic });
                            if (!answer) return;
                            tellProposed(answer.hooks);
                            setHooks((last) => [...answer.hooks.map((value) => ({ value, from })), ...last]);
                        }}
                    >
                        Proponer con IA
                    </Button>
                )}
            </div>
            {ai.note && <p className="vm-section__help">{ai.note}</p>}
            {old.length > 0 && (
                <Notice
                    tone="warn"
                    role="status"
                    title={
                        old.length < hooks.length
                            ? "El guion ha cambiado desde que se hicieron algunos de estos ganchos"
                            : "El guion ha cambiado desde que se hicieron estos ganchos"
                    }
                    body="Pueden decir lo que ya has corregido, así que no se pueden usar."
                    action={
                        <Button size="sm" busy={generate.busy} onClick={() => generate.run()}>
                            Volver a generarlos
                        </Button>
                    }
                />
            )}
            {hooks.length > 0 && (
                <ul className="desk-entries" aria-label="Ganchos propuestos" ref={ai.answers}>
                    {hooks.map(({ value: hook, from }) => (
                        <Hook
                            key={`${hook.origin} ${hook.text}`}
                            hook={hook}
                            isOld={from !== said}
                            onUse={() => use(hook.text)}
                            onDiscard={() => {
                                decide({ accepted: false, type: "hook", before: hook.text });
                                drop(hook.text);
                            }}
                        />
                    ))}
                </ul>
            )}
        </Section>
    );
}

const hookOf = (script: Script) =>
    blocksOf(script)
        .find(({ kind }) => kind === "HOOK")
        ?.text.trim() ?? "";

export function OwnHook() {
    const { script, sheet, flush } = useDesk();
    const { said, newest } = useSaid();
    const place = usePlaceHook();
    const [own, setOwn] = useDraft(`gancho propio ${script.id}`, "");
    const [score, setScore] = useState<Made<HookScore> | null>(null);
    const written = hookOf(script);
    const judge = useAction(async () => {
        const from = newest();
        const text = own.trim() || hookOf(sheet.current?.write(script) ?? script);
        await flush();
        setScore({ value: await rpc("editorial.hook_score", { text }), from });
    });
    return (
        <Section title="Puntuar tu propio gancho">
            <TextArea
                label="Tu gancho"
                hideLabel
                rows={2}
                placeholder={written || "Escribe un gancho para puntuarlo"}
                value={own}
                onChange={({ target }) => setOwn(target.value)}
            />
            <Button disabled={!own.trim() && !written} busy={judge.busy} onClick={() => judge.run()}>
                Puntuar claridad
            </Button>
            {/* It may be the script's own hook, as it was before it was corrected. */}
            {score?.from === said && (
                <ul className="desk-entries" aria-label="Tu gancho puntuado" ref={comeIntoView}>
                    <Hook
                        hook={score.value}
                        onUse={() => {
                            const { text } = score.value;
                            place(text);
                            setScore(null);
                            // Another one may have been begun meanwhile.
                            setOwn((now) => (now.trim() === text.trim() ? "" : now));
                        }}
                        onDiscard={() => setScore(null)}
                    />
                </ul>
            )}
        </Section>
    );
}
