import type { OrcidImport } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useKept } from "../../hooks/useKept";
import { Button } from "../../kit/Button";
import { Input } from "../../kit/Field";
import { replaceTexts } from "../../kit/fieldSteps";
import { count } from "../../kit/format";
import { Notice } from "../../kit/Notice";
import { Panel } from "../../kit/Page";
import { Checkbox } from "../../kit/Toggle";
import type { ProfileForm } from "./profileForm";

const LENGTH = "0000-0000-0000-0000".length;

function summaryOf({
    full_name: name,
    affiliations,
    works,
    unresolved_titles: unresolved,
    unchecked_count: unchecked,
}: OrcidImport) {
    const unknown = unresolved.length - unchecked;
    return [
        name || "Sin nombre público",
        count(affiliations.length, "afiliación", "afiliaciones"),
        count(works.length, "publicación encontrada", "publicaciones encontradas"),
        unknown > 0 && `${unknown} sin identificador verificable (no se importan)`,
        unchecked > 0 && `${unchecked} sin comprobar todavía: vuelve a consultar ORCID para seguir con ellas`,
    ]
        .filter(Boolean)
        .join(" · ");
}

export function Orcid({ form }: { form: ProfileForm }) {
    const [typed, setTyped] = useKept("orcid", "");
    const [found, setFound] = useKept<OrcidImport | null>("registro de orcid", null);
    const [wantsName, setWantsName] = useKept("nombre de orcid", true);
    const [wantsAffiliations, setWantsAffiliations] = useKept("afiliaciones de orcid", true);
    const id = typed.trim();

    const look = useAction(
        async () => {
            setFound(null);
            setFound(await rpc("evidence.orcid_fetch", { orcid_id: id }));
        },
        { quiet: true },
    );
    const apply = useAction(async (record: OrcidImport) => {
        if (form.isChanged) await form.save();
        const { affiliations_added: added, works_available: works } = await rpc(
            "editorial.profile_apply_orcid",
            { import: record, apply_name: wantsName, apply_affiliations: wantsAffiliations },
        );
        await replaceTexts(form.from.refetch);
        setFound(null);
        notify.ok(
            "Datos de ORCID aplicados",
            `${count(added, "afiliación añadida", "afiliaciones añadidas")}. ${count(works, "publicación", "publicaciones")} en tu biblioteca de fuentes.`,
        );
    });

    return (
        <Panel
            title="Importar de ORCID"
            description="Consulta tu registro público de ORCID (nombre, afiliaciones y publicaciones). Solo sale de tu equipo el identificador que escribas. Las publicaciones se guardan como fuentes verificables en tu biblioteca."
        >
            <div className="vm-stack">
                <form
                    className="perfil-orcid"
                    onSubmit={(event) => {
                        event.preventDefault();
                        if (id.length >= LENGTH) void look.run();
                    }}
                >
                    <Input
                        label="Identificador ORCID"
                        placeholder="0000-0000-0000-0000"
                        spellCheck={false}
                        autoComplete="off"
                        error={
                            look.error && [look.error.message, look.error.recovery].filter(Boolean).join(" ")
                        }
                        value={typed}
                        onChange={({ target }) => setTyped(target.value)}
                    />
                    <Button type="submit" busy={look.busy} disabled={id.length < LENGTH}>
                        Consultar ORCID
                    </Button>
                </form>
                {found && (
                    <>
                        <Notice tone="ok" title={`Registro ${found.orcid_id}`} body={summaryOf(found)} />
                        <Checkbox
                            label={`Usar el nombre de ORCID${found.full_name ? ` («${found.full_name}»)` : ""}`}
                            disabled={!found.full_name}
                            checked={wantsName}
                            onCheckedChange={setWantsName}
                        />
                        <Checkbox
                            label="Añadir las afiliaciones de ORCID (sin duplicar las que ya tienes)"
                            checked={wantsAffiliations}
                            onCheckedChange={setWantsAffiliations}
                        />
                        <div className="vm-row">
                            <Button
                                decides
                                variant="primary"
                                busy={apply.busy}
                                onClick={() => apply.run(found)}
                            >
                                Aplicar al perfil
                            </Button>
                        </div>
                    </>
                )}
            </div>
        </Panel>
    );
}
