import type { ComponentType } from "react";
import { Link } from "react-router";
import { useCommands } from "../../hooks/commands";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useAddress } from "../../hooks/useAddress";
import { Button } from "../../kit/Button";
import { replaceTexts } from "../../kit/fieldSteps";
import { settleField } from "../../kit/focus";
import { Page } from "../../kit/Page";
import { SaveMark } from "../../kit/SaveMark";
import { TabPanel, Tabs } from "../../kit/Tabs";
import { tooltip } from "../../kit/Tooltip";
import { FieldsOf } from "../../kit/unread";
import { profileParts } from "../../labels/places";
import { Audiences } from "./Audiences";
import { Brand } from "./Brand";
import { Conflicts } from "./Conflicts";
import { commands } from "./commands";
import { Lines } from "./Lines";
import { Memory } from "./Memory";
import { Professional } from "./Professional";
import { type ProfileForm, useProfileForm } from "./profileForm";
import { Voice } from "./Voice";
import "./perfil.css";

type Tab = { value: string; label: string; Body: ComponentType<{ form: ProfileForm }>; isOfForm?: boolean };

const tabs: Tab[] = [
    { value: "perfil", label: profileParts.perfil.label, Body: Professional, isOfForm: true },
    { value: "voz", label: profileParts.voz.label, Body: Voice, isOfForm: true },
    { value: "identidad", label: profileParts.identidad.label, Body: Brand },
    { value: "lineas", label: profileParts.lineas.label, Body: Lines },
    { value: "conflictos", label: profileParts.conflictos.label, Body: Conflicts },
    { value: "memoria", label: profileParts.memoria.label, Body: Memory },
    { value: "audiencias", label: profileParts.audiencias.label, Body: Audiences },
];

function Saving({ form }: { form: ProfileForm }) {
    const save = useAction(async () => {
        // With what was typed last.
        settleField();
        await form.save();
        notify.ok("Perfil guardado");
    });
    const bound = useCommands(commands, { save: form.from.data && save.run });
    if (!form.from.data) return null;
    return (
        <>
            <SaveMark state={form.isChanged ? "changed" : "saved"} />
            {form.isChanged && (
                <Button decides disabled={save.busy} onClick={() => replaceTexts(form.discard)}>
                    Descartar
                </Button>
            )}
            <Button
                variant="primary"
                busy={save.busy}
                disabled={!form.isChanged}
                {...tooltip(bound.save.label, "Ctrl S")}
                onClick={() => save.run()}
            >
                Guardar cambios
            </Button>
        </>
    );
}

export default function Perfil() {
    const address = useAddress("perfil");
    const asked = address.get("seccion");
    const { value, Body, isOfForm } = tabs.find((tab) => tab.value === asked) ?? tabs[0];
    const form = useProfileForm();
    return (
        <Page
            flush
            title="Perfil"
            description={
                <span className="perfil-lead">
                    A qué te dedicas, sobre qué divulgas y cómo hablas. La paleta, las tipografías y el
                    logotipo de tus piezas se construyen en <Link to="/marca">Marca</Link>.
                </span>
            }
            actions={isOfForm && <Saving form={form} />}
        >
            <div className="vm-tabbed perfil">
                <Tabs
                    label="Secciones del perfil"
                    idPrefix="perfil"
                    tabs={tabs}
                    value={value}
                    onChange={(seccion) => address.put({ seccion })}
                />
                <TabPanel idPrefix="perfil" value={value}>
                    <FieldsOf value="perfil">
                        <Body key={value} form={form} />
                    </FieldsOf>
                </TabPanel>
            </div>
        </Page>
    );
}
