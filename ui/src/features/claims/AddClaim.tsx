import type { Claim, ClaimKind } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { useDraft } from "../../hooks/useDraft";
import { FormDialog } from "../../kit/Dialog";
import { Select, TextArea } from "../../kit/Field";
import { claimKinds } from "../../labels/claims";
import { optionsOf } from "../../labels/codes";
import { Failure } from "../sources/adding/Failure";
import { type ClaimScope, idOf } from "./claims";

type Draft = { text: string; kind: ClaimKind | "" };
const empty: Draft = { text: "", kind: "" };

type Props = { scope: ClaimScope; onAdded: (claim: Claim) => void; onClose: () => void };

// For a sentence that wasn't taken for a claim.
export function AddClaim({ scope, onAdded, onClose }: Props) {
    const [draft, setDraft] = useDraft(`afirmación nueva ${idOf(scope)}`, empty, ({ text }) => text);
    const add = useAction(
        async () => {
            const made = await rpc("evidence.claim_create", {
                ...scope,
                text: draft.text,
                kind: draft.kind || undefined,
            });
            setDraft(empty);
            onClose();
            onAdded(made);
        },
        { quiet: true },
    );
    return (
        <FormDialog
            open
            title="Añadir una afirmación"
            confirmLabel="Añadir"
            busy={add.busy}
            disabled={!draft.text.trim()}
            onSubmit={add.run}
            onClose={onClose}
        >
            <Failure error={add.error} />
            <TextArea
                label="Frase"
                hint="Cópiala tal como está en el texto: así Vellamor te avisa si después cambia."
                rows={3}
                value={draft.text}
                onChange={({ target }) => setDraft((last) => ({ ...last, text: target.value }))}
            />
            <Select
                label="Tipo de afirmación"
                options={[{ value: "", label: "Según la frase" }, ...optionsOf(claimKinds)]}
                value={draft.kind}
                onChange={({ target }) =>
                    setDraft((last) => ({ ...last, kind: target.value as Draft["kind"] }))
                }
            />
        </FormDialog>
    );
}
