import { useId, useState } from "react";
import type { PlatformTextSpec } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { Button } from "../../../kit/Button";
import { ConfirmDialog, Dialog } from "../../../kit/Dialog";
import { replaceTexts } from "../../../kit/fieldSteps";
import { formatDate } from "../../../kit/format";
import { NumberField } from "../../../kit/NumberField";
import { Table } from "../../../kit/Table";

type Props = { specs: PlatformTextSpec[]; onClose: () => void };

// How long a text may be on each platform, for all scripts and publications.
export function Limits({ specs, onClose }: Props) {
    const form = useId();
    const [before, setBefore] = useState(specs);
    const [edited, setEdited] = useState(specs);
    const [isResetting, setIsResetting] = useState(false);
    const save = useAction(async () => {
        await rpc("editorial.platform_specs_save", { specs: edited, before });
        notify.ok("Límites guardados");
        onClose();
    });
    const reset = useAction(async () => {
        const usual = await rpc("editorial.platform_specs_reset");
        setBefore(usual);
        await replaceTexts(() => setEdited(usual));
        setIsResetting(false);
    });
    const change = (id: string, limits: Partial<PlatformTextSpec>) =>
        setEdited((last) => last.map((spec) => (spec.id === id ? { ...spec, ...limits } : spec)));
    return (
        <Dialog
            open
            wide
            title="Límites por plataforma"
            onClose={onClose}
            footer={
                <>
                    <Button decides variant="ghost" onClick={() => setIsResetting(true)}>
                        Restablecer valores por defecto
                    </Button>
                    <Button onClick={onClose}>Cancelar</Button>
                    <Button type="submit" form={form} variant="primary" busy={save.busy}>
                        Guardar
                    </Button>
                </>
            }
        >
            <p className="vm-section__help">
                Las plataformas cambian sus límites. Estos valores son los que usa Vellamor para avisarte;
                revísalos y corrígelos cuando cambien. La fecha indica cuándo se revisó cada uno por última
                vez.
            </p>
            <form
                id={form}
                noValidate
                onSubmit={(event) => {
                    event.preventDefault();
                    void save.run();
                }}
            >
                <Table columns={["Plataforma", "Máx. caracteres", "Máx. etiquetas", "Revisado"]}>
                    {edited.map(({ id, label, notes, max_chars, max_hashtags, reviewed_on }) => (
                        <tr key={id}>
                            <th scope="row">
                                {label}
                                <p className="vm-section__help">{notes}</p>
                            </th>
                            <td>
                                <NumberField
                                    label={`Máximo de caracteres en ${label}`}
                                    hideLabel
                                    min={0}
                                    isWhole
                                    value={max_chars}
                                    onChange={(most) => change(id, { max_chars: most })}
                                />
                            </td>
                            <td>
                                <NumberField
                                    label={`Máximo de etiquetas en ${label}`}
                                    hideLabel
                                    min={0}
                                    isWhole
                                    value={max_hashtags}
                                    onChange={(most) => change(id, { max_hashtags: most })}
                                />
                            </td>
                            <td className="mono desk-day">{formatDate(reviewed_on)}</td>
                        </tr>
                    ))}
                </Table>
            </form>
            <ConfirmDialog
                open={isResetting}
                danger
                title="Restablecer los límites de fábrica"
                confirmLabel="Restablecer"
                busy={reset.busy}
                onConfirm={() => reset.run()}
                onClose={() => setIsResetting(false)}
            >
                Se perderán los límites que has puesto tú, también los de tus publicaciones. No se puede
                deshacer.
            </ConfirmDialog>
        </Dialog>
    );
}
