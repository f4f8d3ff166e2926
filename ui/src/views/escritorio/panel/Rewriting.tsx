import { Certainty } from "../../../features/writing/Certainty";
import { notify } from "../../../hooks/notify";
import { Button } from "../../../kit/Button";
import { Dialog, firstFocus } from "../../../kit/Dialog";
import { Section } from "../../../kit/Section";
import { audiences } from "../../../labels/audiences";
import { useDesk, useSelection } from "../desk";
import { findBlock, type Rewrite } from "../useRewriting";
import { useDecisions } from "../useScriptAi";

export function AssistedRewriting() {
    const { script, isReadOnly, rewriting } = useDesk();
    const block = useSelection((selection) => selection?.block?.id);
    const hasText = useSelection((selection) => Boolean(selection?.block?.text.trim()));
    if (isReadOnly || !block || !hasText) return null;
    return (
        <Section
            title="Reescritura asistida"
            help={
                rewriting.isOffered
                    ? `Propone una versión más clara para «${audiences[script.audience]}». Antes de enviar verás el texto exacto que saldría del equipo. La propuesta se compara con el original para detectar cambios de cifras o de certeza.`
                    : rewriting.note
            }
        >
            {rewriting.proposals[block] && (
                <Button variant="primary" onClick={() => rewriting.show(block)}>
                    Ver la propuesta
                </Button>
            )}
            {rewriting.isOffered && (
                <Button busy={rewriting.busy} onClick={() => rewriting.ask(block)}>
                    Proponer reescritura
                </Button>
            )}
        </Section>
    );
}

type Props = { block: string; proposal: Rewrite };

function Proposal({ block, proposal: { original, text, check } }: Props) {
    const { script, sheet, rewriting, isReadOnly } = useDesk();
    const decide = useDecisions();
    function use() {
        // What the author has written meanwhile is worth more than any proposal.
        const written = findBlock(sheet.current?.write(script) ?? script, block);
        if (written?.text.trim() !== original.trim())
            return notify.warn(
                "No se ha sustituido nada",
                "Has seguido escribiendo en ese bloque y la propuesta era para el texto anterior. Puedes copiarla a mano o descartarla.",
            );
        sheet.current?.changeBlock(block, { text });
        decide({ accepted: true, type: "rewrite", before: original, after: text });
        rewriting.drop(block);
    }
    return (
        <Dialog
            open
            wide
            title="Propuesta de reescritura"
            onClose={() => rewriting.show(null)}
            footer={
                <>
                    <Button
                        decides
                        onClick={() => {
                            decide({ accepted: false, type: "rewrite", before: text });
                            rewriting.drop(block);
                        }}
                    >
                        Descartar
                    </Button>
                    <Button variant="primary" disabled={!check.preserved || isReadOnly} onClick={use}>
                        Usar esta versión
                    </Button>
                </>
            }
        >
            {/* Whoever was writing when it came must not throw it away with a blank. */}
            <div className="vm-stack" tabIndex={-1} {...firstFocus}>
                <section aria-label="Original">
                    <h3>Original</h3>
                    <p className="desk-comment">{original}</p>
                </section>
                <section aria-label="Propuesta">
                    <h3>Propuesta</h3>
                    <p className="desk-comment">{text}</p>
                </section>
                <Certainty {...check} />
                {!check.preserved && (
                    <p className="vm-section__help">
                        La propuesta cambia cifras, cautelas o condiciones del original y no puede aplicarse
                        tal cual. Puedes copiarla y corregirla a mano.
                    </p>
                )}
            </div>
        </Dialog>
    );
}

export function RewriteProposal() {
    const { proposals, shown } = useDesk().rewriting;
    return shown && proposals[shown] ? <Proposal block={shown} proposal={proposals[shown]} /> : null;
}
