import { type FormEvent, useId } from "react";
import type { AiProviderKind, AiTask } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useTests } from "../../features/ai/providers";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { Button } from "../../kit/Button";
import { Combobox } from "../../kit/Combobox";
import { Input } from "../../kit/Field";
import { NumberField } from "../../kit/NumberField";
import { numberComplaint } from "../../kit/numbers";
import { Panel } from "../../kit/Page";
import { Switch } from "../../kit/Toggle";
import { FieldsOf } from "../../kit/unread";
import { aiProviderKinds, aiTasks, isUsedTask } from "../../labels/ai";
import { optionsOf } from "../../labels/codes";
import { defaultsOf, PROVIDER_FORM, type ProviderForm, savedForm } from "./providerForm";

const priceError = (text: string) => text.trim() !== "" && numberComplaint(text, { min: 0 });

const focusFirstField = (form: HTMLFormElement | null) =>
    form?.querySelector<HTMLInputElement>("input:enabled")?.focus();

type Props = { form: ProviderForm; change: (changes: Partial<ProviderForm>) => void; onClose: () => void };

export function ProviderEditor({ form, change, onClose }: Props) {
    const title = form.id ? "Editar proveedor" : "Nuevo proveedor";
    const tasksId = useId();

    const changeKind = useAction(async (kind: AiProviderKind) => change(await defaultsOf(kind)));
    const save = useAction(async () => {
        const { config } = await rpc("ai.provider_save", savedForm(form));
        // Another address or model has yet to be tried.
        useTests.setState({ [config.id]: undefined });
        notify.ok(
            form.id ? "Proveedor actualizado" : "Proveedor añadido",
            config.has_key ? undefined : "Ahora guarda su clave para poder usarlo.",
        );
        onClose();
    });
    const wrongPrices = { input: priceError(form.inputPrice), output: priceError(form.outputPrice) };

    function submit(event: FormEvent) {
        event.preventDefault();
        if (!wrongPrices.input && !wrongPrices.output) void save.run();
    }
    function switchTask(task: AiTask, isOn: boolean) {
        change({ tasks: isOn ? [...form.tasks, task] : form.tasks.filter((other) => other !== task) });
    }
    const text = (name: "label" | "base_url" | "model") => ({
        required: true,
        value: form[name],
        onChange: (event: React.ChangeEvent<HTMLInputElement>) => change({ [name]: event.target.value }),
    });

    return (
        <Panel title={title}>
            <form ref={focusFirstField} className="vm-stack" aria-label={title} noValidate onSubmit={submit}>
                <div className="ajustes-fields">
                    <Combobox
                        label="Tipo de proveedor"
                        options={optionsOf(aiProviderKinds)}
                        hint={
                            form.kind !== "ANTHROPIC" &&
                            "En esta versión no se ha probado con el servicio real."
                        }
                        disabled={Boolean(form.id) || changeKind.busy}
                        value={form.kind}
                        onChange={changeKind.run}
                    />
                    <Input label="Nombre" {...text("label")} />
                    <Input
                        className="ajustes-code"
                        label="Dirección del servicio"
                        hint="Empieza por https://. Se añadirá a los destinos permitidos."
                        spellCheck={false}
                        {...text("base_url")}
                    />
                    <Input
                        className="ajustes-code"
                        label="Modelo general"
                        hint="Se usa en las tareas sin modelo propio y en la prueba de conexión."
                        spellCheck={false}
                        {...text("model")}
                    />
                </div>
                {form.rationale && <p className="ajustes-note">{form.rationale}</p>}
                <fieldset aria-labelledby={tasksId}>
                    <h3 id={tasksId}>Tareas que atiende y modelo de cada una</h3>
                    <ul className="ajustes-tasks">
                        {optionsOf(aiTasks)
                            .filter(({ value }) => isUsedTask(value))
                            .map(({ value: task, label }) => (
                                <li key={task}>
                                    <Switch
                                        label={label}
                                        checked={form.tasks.includes(task)}
                                        onCheckedChange={(isOn) => switchTask(task, isOn)}
                                    />
                                    <Input
                                        className="ajustes-code"
                                        hideLabel
                                        label={`Modelo para ${label}`}
                                        placeholder={form.model || "modelo general"}
                                        spellCheck={false}
                                        disabled={!form.tasks.includes(task)}
                                        value={form.task_models[task] ?? ""}
                                        onChange={({ target }) =>
                                            change({
                                                task_models: { ...form.task_models, [task]: target.value },
                                            })
                                        }
                                    />
                                </li>
                            ))}
                    </ul>
                </fieldset>
                <div className="ajustes-fields">
                    <FieldsOf value={PROVIDER_FORM}>
                        <NumberField
                            label="Tiempo máximo de espera (segundos)"
                            min={10}
                            max={600}
                            isWhole
                            value={form.timeout_secs}
                            onChange={(timeout_secs) => change({ timeout_secs })}
                        />
                        <NumberField
                            label="Longitud máxima de una respuesta (tokens)"
                            min={256}
                            max={64_000}
                            isWhole
                            value={form.max_output_tokens}
                            onChange={(max_output_tokens) => change({ max_output_tokens })}
                        />
                    </FieldsOf>
                    <Input
                        label="Precio de entrada por millón de tokens (opcional)"
                        hint="Vellamor no trae precios: cópialos de la página oficial de tu proveedor si quieres ver estimaciones."
                        inputMode="decimal"
                        error={wrongPrices.input}
                        value={form.inputPrice}
                        onChange={(event) => change({ inputPrice: event.target.value })}
                    />
                    <Input
                        label="Precio de salida por millón de tokens (opcional)"
                        inputMode="decimal"
                        error={wrongPrices.output}
                        value={form.outputPrice}
                        onChange={(event) => change({ outputPrice: event.target.value })}
                    />
                </div>
                <Switch
                    label="Proveedor activo"
                    checked={form.enabled}
                    onCheckedChange={(enabled) => change({ enabled })}
                />
                <div className="vm-row">
                    <Button type="submit" variant="primary" busy={save.busy}>
                        Guardar proveedor
                    </Button>
                    <Button onClick={onClose}>Cancelar</Button>
                </div>
            </form>
        </Panel>
    );
}
