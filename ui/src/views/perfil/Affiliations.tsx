import type { Affiliation } from "../../api/contracts";
import { requireRead } from "../../hooks/requireRead";
import { useAction } from "../../hooks/useAction";
import { Badge } from "../../kit/Badge";
import { Button, IconButton } from "../../kit/Button";
import { Input } from "../../kit/Field";
import { NumberField } from "../../kit/NumberField";
import { Panel } from "../../kit/Page";
import { FieldsOf } from "../../kit/unread";
import { labelOf } from "../../labels/codes";
import { Entry } from "./Entry";
import type { ProfileForm } from "./profileForm";

const origins = { MANUAL: "Escrita por ti", ORCID: "De ORCID" };

function detailsOf({ role, department, start_year: start, end_year: end }: Affiliation) {
    const years = start && `${start}–${end ?? "actualidad"}`;
    return [role, department, years].filter(Boolean).join(" · ") || "Sin más datos";
}

type YearProps = { label: string; value: number | null; onChange: (year: number | null) => void };

function Year({ value, onChange, ...field }: YearProps) {
    return (
        <NumberField
            {...field}
            emptyIs={0}
            min={0}
            max={9999}
            isWhole
            value={value ?? 0}
            onChange={(year) => onChange(year || null)}
        />
    );
}

// Of what is being typed and not added yet.
const NEW = "perfil afiliación";

type Props = { list: Affiliation[]; entry: Affiliation; form: ProfileForm };

export function Affiliations({ list, entry, form }: Props) {
    const remove = (place: number) => form.set({ affiliations: list.filter((_, other) => other !== place) });
    const add = useAction(async () => {
        requireRead(NEW);
        form.addAffiliation();
    });
    const addWritten = () => entry.organization.trim() && add.run();
    return (
        <Panel title="Afiliaciones">
            <div className="vm-stack">
                {list.length === 0 ? (
                    <p className="muted">Todavía no has añadido afiliaciones.</p>
                ) : (
                    <ul className="perfil-entries">
                        {list.map((affiliation, place) => (
                            <Entry
                                // biome-ignore lint/suspicious/noArrayIndexKey: an affiliation is known by its place only
                                key={place}
                                title={affiliation.organization}
                                actions={
                                    <>
                                        <Badge tone={affiliation.origin === "ORCID" ? "accent" : "outline"}>
                                            {labelOf(origins, affiliation.origin)}
                                        </Badge>
                                        <IconButton
                                            decides
                                            icon="x"
                                            label={`Quitar la afiliación ${affiliation.organization}`}
                                            onClick={() => remove(place)}
                                        />
                                    </>
                                }
                            >
                                <p>{detailsOf(affiliation)}</p>
                            </Entry>
                        ))}
                    </ul>
                )}
                <div className="perfil-fields">
                    <Input
                        label="Organización"
                        value={entry.organization}
                        onChange={({ target }) => form.setAffiliation({ organization: target.value })}
                        onEnter={addWritten}
                    />
                    <Input
                        label="Cargo (opcional)"
                        value={entry.role ?? ""}
                        onChange={({ target }) => form.setAffiliation({ role: target.value || null })}
                        onEnter={addWritten}
                    />
                    <FieldsOf value={NEW}>
                        <Year
                            label="Año de inicio (opcional)"
                            value={entry.start_year}
                            onChange={(year) => form.setAffiliation({ start_year: year })}
                        />
                        <Year
                            label="Año de fin (opcional)"
                            value={entry.end_year}
                            onChange={(year) => form.setAffiliation({ end_year: year })}
                        />
                    </FieldsOf>
                </div>
                <div className="vm-row">
                    <Button icon="plus" disabled={!entry.organization.trim()} onClick={add.run}>
                        Añadir afiliación
                    </Button>
                </div>
            </div>
        </Panel>
    );
}
