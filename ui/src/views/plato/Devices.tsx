import { isInWebview } from "../../api/connection";
import type { CaptureDevice, DeviceKind } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { FolderField } from "../../features/files/FolderField";
import { ProjectField } from "../../features/projects/ProjectField";
import { notify } from "../../hooks/notify";
import { useShell } from "../../hooks/program";
import { useAction } from "../../hooks/useAction";
import { Button } from "../../kit/Button";
import { Select } from "../../kit/Field";
import { Notice } from "../../kit/Notice";
import { NumberField } from "../../kit/NumberField";
import { Switch } from "../../kit/Toggle";
import { FieldsOf } from "../../kit/unread";
import {
    type DeviceField,
    FREE_ROOM,
    LEAST_FREE_MIB,
    modeKey,
    modeLabel,
    REGION,
    type RecordingForm,
} from "./recordingForm";

type Props = {
    devices: CaptureDevice[];
    form: RecordingForm;
    unplugged: DeviceField[];
    disabled: boolean;
    isSearching: boolean;
    onChange: (part: Partial<RecordingForm>) => void;
    onSearch: () => void;
    project: { value: string | undefined; onChange: (id: string) => void };
};

const regionFields = [
    ["x", "Izquierda (px)"],
    ["y", "Arriba (px)"],
    ["width", "Ancho (px)"],
    ["height", "Alto (px)"],
] as const;

function useCapability(id: string) {
    return useShell(({ boot }) => boot?.platform.capabilities.find((capability) => capability.id === id));
}

// Wayland's desktops ask their user themselves, and keep his answer.
function SharedByDesktop({ deviceId, disabled }: { deviceId: string; disabled: boolean }) {
    const what = deviceId === "portal:window" ? "ventana" : "pantalla";
    const chooseAgain = useAction(async () => {
        await rpc("capture.choose_again", { device_id: deviceId });
        notify.info(`Al comprobar, tu escritorio volverá a preguntarte qué ${what} quieres compartir.`);
    });
    return (
        <Notice
            title={`La ${what} la eliges en tu escritorio`}
            body={`Cuando pulses «Comprobar y preparar», te preguntará qué ${what} quieres compartir. Si ya la elegiste para otra grabación, se usa la misma.`}
            action={
                <Button disabled={disabled} busy={chooseAgain.busy} onClick={() => chooseAgain.run()}>
                    {`Elegir otra ${what}`}
                </Button>
            }
        />
    );
}

const missing: Record<DeviceField, { title: string; without: string }> = {
    cameraId: { title: "La cámara que usabas no está conectada", without: "sin cámara" },
    micId: { title: "El micrófono que usabas no está conectado", without: "sin micrófono" },
    systemAudioId: {
        title: "La salida de sonido que grababas no está conectada",
        without: "sin el audio del sistema",
    },
};

// What the user recorded with before, and what happens if he leaves it at that.
function Unplugged({ field, form, devices, unplugged }: Props & { field: DeviceField }) {
    if (!unplugged.includes(field)) return null;
    const { title, without } = missing[field];
    const other = devices.find(({ id }) => id === form[field]);
    return (
        <Notice
            tone="warn"
            role="status"
            title={title}
            body={`Conecta el dispositivo y pulsa «Volver a buscar». Si no, se grabará ${other ? `con «${other.label}»` : without}.`}
        />
    );
}

function Screen({ devices, form, disabled, onChange }: Props) {
    const screen = useCapability("capture.screen");
    const clicks = useCapability("capture.clicks");
    const hasWindows = devices.some(({ kind }) => kind === "WINDOW");
    const canRecordClicks = clicks?.availability === "AVAILABLE";
    return (
        <>
            <Select
                label={hasWindows ? "Pantalla o ventana" : "Pantalla"}
                hint={screen?.availability === "AVAILABLE" ? undefined : screen?.note}
                disabled={disabled}
                value={form.screenId}
                options={[
                    { value: "", label: "No grabar pantalla" },
                    ...devices
                        .filter(({ kind }) => kind === "SCREEN" || kind === "WINDOW")
                        .map(({ id, kind, label }) => ({
                            value: id,
                            label: kind === "WINDOW" ? `Ventana: ${label}` : label,
                        })),
                ]}
                onChange={({ target }) => onChange({ screenId: target.value })}
            />
            {form.screenId.startsWith("portal:") && (
                <SharedByDesktop deviceId={form.screenId} disabled={disabled} />
            )}
            {form.screenId && (
                <>
                    <Switch
                        label="Registrar la posición de los clics"
                        description={
                            canRecordClicks
                                ? "Solo clics de ratón y solo mientras grabas. Nunca teclas ni texto."
                                : clicks?.note || "No disponible en este equipo."
                        }
                        checked={canRecordClicks && form.recordClicks}
                        disabled={disabled || !canRecordClicks}
                        onCheckedChange={(recordClicks) => onChange({ recordClicks })}
                    />
                    <Switch
                        label="Grabar solo una región"
                        checked={form.useRegion}
                        disabled={disabled}
                        onCheckedChange={(useRegion) => onChange({ useRegion })}
                    />
                    {form.useRegion && (
                        <div className="plato-region">
                            <FieldsOf value={REGION}>
                                {regionFields.map(([key, label]) => (
                                    <NumberField
                                        key={key}
                                        label={label}
                                        min={0}
                                        isWhole
                                        disabled={disabled}
                                        value={form.region[key]}
                                        onChange={(value) =>
                                            onChange({ region: { ...form.region, [key]: value } })
                                        }
                                    />
                                ))}
                            </FieldsOf>
                        </div>
                    )}
                </>
            )}
        </>
    );
}

function Destination({ form, disabled, onChange, project }: Props) {
    return (
        <section className="vm-stack">
            <h2>Destino y espacio en disco</h2>
            <ProjectField {...project} disabled={disabled} />
            <FolderField
                label="Carpeta de destino"
                placeholder="Carpeta del proyecto (por defecto)"
                hint={
                    isInWebview
                        ? "Se elige con el selector del sistema."
                        : "Navegador de desarrollo: escribe una ruta absoluta existente."
                }
                usual="Usar la del proyecto"
                disabled={disabled}
                value={form.destinationDir}
                onChange={(destinationDir) => onChange({ destinationDir })}
            />
            <FieldsOf value={FREE_ROOM}>
                <NumberField
                    label="Margen de seguridad en disco (MB)"
                    hint="Si el espacio libre baja de este margen, la grabación se detiene de forma segura."
                    min={LEAST_FREE_MIB}
                    step={64}
                    isWhole
                    disabled={disabled}
                    value={form.minFreeMib}
                    onChange={(minFreeMib) => onChange({ minFreeMib })}
                />
            </FieldsOf>
        </section>
    );
}

// What is recorded, and where to.
export function Devices(props: Props) {
    const { devices, form, disabled, isSearching, onChange, onSearch } = props;
    const capability = useCapability("capture.camera");
    const of = (wanted: DeviceKind) => devices.filter(({ kind }) => kind === wanted);
    const options = (none: string, kind: DeviceKind) => [
        { value: "", label: none },
        ...of(kind).map(({ id, label }) => ({ value: id, label })),
    ];
    const camera = devices.find(({ id }) => id === form.cameraId);
    const modes = camera?.video_modes ?? [];
    const isUntested = camera && !camera.synthetic && capability?.availability === "UNTESTED";
    const chosen = [form.cameraId, form.micId, form.screenId, form.systemAudioId];
    return (
        <>
            <Select
                label="Cámara"
                hint={isUntested ? capability.note : undefined}
                disabled={disabled}
                value={form.cameraId}
                options={options("Sin cámara", "CAMERA")}
                onChange={({ target }) => onChange({ cameraId: target.value, cameraMode: "" })}
            />
            <Unplugged {...props} field="cameraId" />
            {modes.length > 1 && (
                <Select
                    label="Resolución y fotogramas"
                    disabled={disabled}
                    value={
                        modes.some((mode) => modeKey(mode) === form.cameraMode)
                            ? form.cameraMode
                            : modeKey(modes[0])
                    }
                    options={modes.map((mode) => ({ value: modeKey(mode), label: modeLabel(mode) }))}
                    onChange={({ target }) => onChange({ cameraMode: target.value })}
                />
            )}
            <Select
                label="Micrófono"
                hint="El sonido se guarda sin pérdidas."
                disabled={disabled}
                value={form.micId}
                options={options("Sin micrófono", "MICROPHONE")}
                onChange={({ target }) => onChange({ micId: target.value })}
            />
            <Unplugged {...props} field="micId" />
            <Screen {...props} />
            {of("AUDIO_OUTPUT").length > 0 && (
                <Select
                    label="Audio del sistema"
                    disabled={disabled}
                    value={form.systemAudioId}
                    options={options("No grabar el audio del sistema", "AUDIO_OUTPUT")}
                    onChange={({ target }) => onChange({ systemAudioId: target.value })}
                />
            )}
            <Unplugged {...props} field="systemAudioId" />
            {chosen.some((id) => id.startsWith("synthetic:")) && (
                <Notice
                    tone="warn"
                    role="status"
                    title="Fuentes sintéticas de prueba"
                    body="Sirven para ensayar el recorrido, no para grabar una pieza: lo que se grabe es un patrón generado."
                />
            )}
            {of("CAMERA").every(({ synthetic }) => synthetic) && (
                <Notice
                    title="No se ha detectado ninguna cámara"
                    body="Conecta una cámara y pulsa «Volver a buscar». Mientras tanto puedes ensayar con la cámara sintética."
                />
            )}
            <div className="vm-row">
                <Button icon="refresh" disabled={disabled} busy={isSearching} onClick={onSearch}>
                    Volver a buscar
                </Button>
            </div>
            <Destination {...props} />
        </>
    );
}
