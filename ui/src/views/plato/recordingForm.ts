import type {
    CaptureDevice,
    DeviceKind,
    RecordingConfig,
    TrackRequest,
    VideoMode,
} from "../../api/contracts";

// What the user chooses before a recording. An empty text is no device.
export type RecordingForm = {
    cameraId: string;
    cameraMode: string;
    micId: string;
    screenId: string;
    systemAudioId: string;
    destinationDir: string;
    recordClicks: boolean;
    minFreeMib: number;
    useRegion: boolean;
    region: { x: number; y: number; width: number; height: number };
};

const usual: RecordingForm = {
    cameraId: "",
    cameraMode: "",
    micId: "",
    screenId: "",
    systemAudioId: "",
    destinationDir: "",
    recordClicks: true,
    minFreeMib: 1024,
    useRegion: false,
    region: { x: 0, y: 0, width: 1280, height: 720 },
};

export const LEAST_FREE_MIB = 64;

// What its fields belong to, for what could not be read in them.
export const REGION = "plató región";
export const FREE_ROOM = "plató espacio libre";

export const modeKey = ({ width, height, fps }: VideoMode) => `${width}x${height}@${Math.round(fps)}`;
export const modeLabel = ({ width, height, fps }: VideoMode) => `${width}×${height} · ${Math.round(fps)} fps`;

// What was stored, and what the user has chosen since. A device that is gone gives way to the usual one of its kind; a
// screen or the computer's own sound is never recorded unasked.
export function currentForm(
    stored: Partial<RecordingForm> | null | undefined,
    chosen: Partial<RecordingForm>,
    devices: CaptureDevice[],
): RecordingForm {
    const form = {
        ...usual,
        ...stored,
        ...chosen,
        region: { ...usual.region, ...stored?.region, ...chosen.region },
    };
    const isThere = (id: string) => devices.some((device) => device.id === id);
    const first = (wanted: DeviceKind) => {
        const real = devices.filter(({ kind, synthetic }) => kind === wanted && !synthetic);
        return (real.find((device) => device.is_default) ?? real[0])?.id ?? "";
    };
    const usable = (key: "cameraId" | "micId", kind: DeviceKind) =>
        isThere(form[key]) || chosen[key] === "" ? form[key] : first(kind);
    return {
        ...form,
        cameraId: usable("cameraId", "CAMERA"),
        micId: usable("micId", "MICROPHONE"),
        screenId: isThere(form.screenId) ? form.screenId : "",
        systemAudioId: isThere(form.systemAudioId) ? form.systemAudioId : "",
    };
}

export type DeviceField = "cameraId" | "micId" | "systemAudioId";

// The fields whose device was chosen, or used the last time, and isn't connected now.
export function unpluggedFields(
    stored: Partial<RecordingForm> | null | undefined,
    chosen: Partial<RecordingForm>,
    devices: CaptureDevice[],
): DeviceField[] {
    const fields: DeviceField[] = ["cameraId", "micId", "systemAudioId"];
    return fields.filter((field) => {
        const id = chosen[field] ?? stored?.[field];
        return id && !devices.some((device) => device.id === id);
    });
}

export function recordingConfig(
    form: RecordingForm,
    devices: CaptureDevice[],
    title: string,
    queue: string[],
): RecordingConfig {
    const modes = devices.find(({ id }) => id === form.cameraId)?.video_modes ?? [];
    const camera: TrackRequest = {
        kind: "CAMERA",
        device_id: form.cameraId,
        video_mode: modes.find((mode) => modeKey(mode) === form.cameraMode) ?? modes[0] ?? null,
        capture_cursor: false,
    };
    const tracks: TrackRequest[] = [
        camera,
        { kind: "MICROPHONE", device_id: form.micId, capture_cursor: false },
        {
            kind: "SCREEN",
            device_id: form.screenId,
            region: form.useRegion ? form.region : null,
            capture_cursor: true,
        },
        { kind: "SYSTEM_AUDIO", device_id: form.systemAudioId, capture_cursor: false },
    ];
    return {
        title,
        tracks: tracks.filter((track) => track.device_id),
        segment_ms: 2000,
        video_kbps_estimate: 8000,
        destination_dir: form.destinationDir.trim() || null,
        record_clicks: Boolean(form.screenId) && form.recordClicks,
        script_queue: queue,
        min_free_disk_mib: Math.max(LEAST_FREE_MIB, Math.round(form.minFreeMib)),
    };
}
