import { useEffect } from "react";
import type { CommentReply, HardQuestion, PreparedQuestions, QuestionSupport } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { copyText } from "../../../features/files/copy";
import { DiscardProposal } from "../../../features/writing/DiscardProposal";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { useProposed } from "../../../hooks/useProposed";
import { Badge, type BadgeTone } from "../../../kit/Badge";
import { Button } from "../../../kit/Button";
import { TextArea } from "../../../kit/Field";
import { comeIntoView } from "../../../kit/focus";
import { count } from "../../../kit/format";
import type { IconName } from "../../../kit/icons";
import { Notice } from "../../../kit/Notice";
import { Spinner } from "../../../kit/Progress";
import { Section } from "../../../kit/Section";
import { say } from "../../../kit/say";
import { commentKinds, originOf, personas, supports } from "../../../labels/proposals";
import { useDesk } from "../desk";
import { useDecisions, useScriptAi } from "../useScriptAi";
import { FoundBeside } from "./Analysis";

const badges: Record<QuestionSupport, [BadgeTone, IconName]> = {
    BACKED: ["accent", "book"],
    CITED: ["outline", "book"],
    HYPOTHETICAL: ["outline", "help"],
    UNSUPPORTED: ["outline", "triangle"],
};

type QuestionProps = HardQuestion & { onDiscard?: () => void };

function Question({ persona, support, question, onDiscard, ...rest }: QuestionProps) {
    const { answer_guidance, references, origin } = rest;
    const [tone, icon] = badges[support];
    return (
        <li>
            <p className="vm-row">
                <strong>{personas[persona]}</strong>
                <Badge tone={tone} icon={icon}>
                    {supports[support]}
                </Badge>
            </p>
            <p>{question}</p>
            <p className="muted">{answer_guidance}</p>
            {references.length > 0 && (
                <ul className="desk-reasons">
                    {references.map((reference) => (
                        <li key={reference}>{reference}</li>
                    ))}
                </ul>
            )}
            {origin !== "template" && <p className="vm-section__help">{originOf(origin)}</p>}
            {onDiscard && <DiscardProposal onDiscard={onDiscard} />}
        </li>
    );
}

function AskedClaims({ claims, asked_claims: asked }: PreparedQuestions) {
    if (asked > 0 && asked === claims) return null;
    return (
        <p className="vm-section__help">
            {asked === 0
                ? "No se ha encontrado ninguna frase que pida claramente un estudio: estas preguntas se hacen a cualquiera."
                : `Se pregunta por ${asked} de las ${claims} afirmaciones del guion: las que más piden un estudio.`}
        </p>
    );
}

export function Questions() {
    const desk = useDesk();
    const { script } = desk;
    const ai = useScriptAi("HARD_QUESTIONS", desk);
    const [proposed, setProposed] = useProposed<HardQuestion[]>(
        `preguntas ${script.id}`,
        [],
        ({ length }) => length > 0,
    );
    const questions = useMethod(
        "editorial.hard_questions",
        { id: script.id },
        { changes: ["script", "source", "conflict", "claim"], isFleeting: true },
    );
    const prepared = questions.data?.questions.length;
    useEffect(() => {
        if (prepared !== undefined) say(count(prepared, "pregunta preparada", "preguntas preparadas"));
    }, [prepared]);
    return (
        <Section
            title="Preguntas difíciles"
            help="Lo que podrían preguntarte un paciente, un crítico, un colega, un periodista o un comité científico. Cada pregunta indica si tu guion tiene una fuente enlazada para responderla: Vellamor no redacta respuestas con hechos."
            actions={
                ai.isOffered && (
                    <Button
                        size="sm"
                        busy={ai.busy}
                        onClick={async () => {
                            const answer = await ai.ask({});
                            const isNew = ({ question }: HardQuestion) =>
                                answer?.questions.every((other) => other.question !== question);
                            if (!answer) return;
                            say(count(answer.questions.length, "pregunta propuesta", "preguntas propuestas"));
                            setProposed((last) => [...answer.questions, ...last.filter(isNew)]);
                        }}
                    >
                        Más con IA
                    </Button>
                )
            }
        >
            {ai.note && <p className="vm-section__help">{ai.note}</p>}
            {questions.error && (
                <Notice
                    tone="warn"
                    title="No se han podido preparar las preguntas"
                    body={questions.error.message}
                    recovery={questions.error.recovery}
                />
            )}
            {questions.isPending && <Spinner label="Preparando preguntas…" />}
            {questions.data && <AskedClaims {...questions.data} />}
            <ul className="desk-entries" aria-label="Preguntas" ref={ai.answers}>
                {[...proposed, ...(questions.data?.questions ?? [])].map((question) => (
                    <Question
                        key={`${question.origin} ${question.persona} ${question.block_id} ${question.question}`}
                        {...question}
                        onDiscard={
                            proposed.includes(question)
                                ? () => setProposed((last) => last.filter((other) => other !== question))
                                : undefined
                        }
                    />
                ))}
            </ul>
        </Section>
    );
}

const tellReply = ({ reply }: CommentReply) =>
    say(reply ? `Respuesta propuesta: ${reply}` : "Sin borrador de respuesta.");

type Answered = { comment: string; reply: CommentReply };
type ReplyProps = Answered & { onClose: () => void };

function Reply({ comment, reply, onClose }: ReplyProps) {
    const decide = useDecisions();
    return (
        <article className="desk-reply" aria-label="Respuesta propuesta" ref={comeIntoView}>
            <blockquote className="muted">{comment}</blockquote>
            <p className="vm-row">
                <strong>{commentKinds[reply.kind]}</strong>
                <span className="muted">{originOf(reply.origin)}</span>
            </p>
            {reply.reply ? (
                <p className="desk-comment">{reply.reply}</p>
            ) : (
                <p className="muted">Sin borrador de respuesta.</p>
            )}
            <p className="vm-section__help">Moderación: {reply.moderation}</p>
            {reply.warnings.map((warning) => (
                <Notice key={warning} tone="warn" title={warning} />
            ))}
            <FoundBeside
                texts={[reply.reply]}
                title="La respuesta lleva posibles datos personales"
                where="Lo leerá cualquiera"
            />
            {reply.reply && (
                <div className="vm-row">
                    <Button
                        size="sm"
                        icon="copy"
                        onClick={async () => {
                            if (await copyText(reply.reply, "Respuesta copiada"))
                                decide({ accepted: true, type: "reply", before: reply.reply });
                        }}
                    >
                        Copiar respuesta
                    </Button>
                    <Button
                        decides
                        size="sm"
                        variant="ghost"
                        onClick={() => {
                            decide({ accepted: false, type: "reply", before: reply.reply });
                            onClose();
                        }}
                    >
                        Descartar
                    </Button>
                </div>
            )}
        </article>
    );
}

export function Replies() {
    const desk = useDesk();
    const { script, flush } = desk;
    const ai = useScriptAi("COMMENT_REPLY", desk);
    const [comment, setComment] = useKept(`comentario recibido ${script.id}`, "");
    const [answered, setAnswered] = useProposed<Answered[]>(`respuestas ${script.id}`, [], (all) =>
        all.some(({ reply }) => reply.origin !== "template"),
    );
    const prepare = useAction(async () => {
        await flush();
        const reply = await rpc("editorial.comment_reply", { comment, script_id: script.id });
        tellReply(reply);
        // What an AI has written waits until the author discards it.
        setAnswered((last) => [
            { comment, reply },
            ...last.filter((other) => other.reply.origin !== reply.origin),
        ]);
    });
    return (
        <Section
            title="Responder a un comentario"
            help="Pega un comentario y obtendrás un borrador breve y moderado, basado en las fuentes de este guion. No sustituye consejo médico personal y no se publica: lo copias tú."
        >
            <TextArea
                label="Comentario recibido"
                rows={3}
                value={comment}
                onChange={({ target }) => setComment(target.value)}
            />
            <div className="vm-row">
                <Button
                    variant="primary"
                    busy={prepare.busy}
                    disabled={!comment.trim()}
                    onClick={() => prepare.run()}
                >
                    Preparar respuesta
                </Button>
                {ai.isOffered && (
                    <Button
                        busy={ai.busy}
                        disabled={!comment.trim()}
                        onClick={async () => {
                            const answer = await ai.ask({ text: comment });
                            if (!answer) return;
                            tellReply(answer.reply);
                            setAnswered((last) => [{ comment, reply: answer.reply }, ...last]);
                        }}
                    >
                        Proponer con IA
                    </Button>
                )}
            </div>
            {answered.map((one) => (
                <Reply
                    key={`${one.reply.origin} ${one.comment} ${one.reply.reply}`}
                    {...one}
                    onClose={() => setAnswered((last) => last.filter((other) => other !== one))}
                />
            ))}
        </Section>
    );
}
