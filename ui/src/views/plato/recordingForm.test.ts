import { expect, test } from "vitest";
import type { CaptureDevice, DeviceKind } from "../../api/contracts";
import { currentForm, recordingConfig, unpluggedFields } from "./recordingForm";

const device = (id: string, kind: DeviceKind, more: Partial<CaptureDevice> = {}): CaptureDevice => ({
    id,
    kind,
    label: id,
    backend: "LINUX_V4L2",
    is_default: false,
    video_modes: [],
    latency_uncalibrated: false,
    synthetic: false,
    ...more,
});

const devices = [
    device("v4l2:1", "CAMERA"),
    device("v4l2:2", "CAMERA", {
        is_default: true,
        video_modes: [{ width: 1920, height: 1080, fps: 29.97, pixel_format: null }],
    }),
    device("x11:0", "SCREEN"),
    device("synthetic:mic", "MICROPHONE", { synthetic: true }),
];

test("a device that is gone gives way to a real one, and a screen is never chosen unasked", () => {
    const { cameraId, micId, screenId } = currentForm({ cameraId: "v4l2:9", screenId: "x11:9" }, {}, devices);
    expect([cameraId, micId, screenId]).toEqual(["v4l2:2", "", ""]);
    expect(currentForm({ cameraId: "v4l2:1" }, {}, devices).cameraId).toBe("v4l2:1");
    expect(currentForm({ cameraId: "v4l2:1" }, { cameraId: "" }, devices).cameraId).toBe("");
    expect(unpluggedFields({ cameraId: "v4l2:9", micId: "pulse:9" }, { cameraId: "" }, devices)).toEqual([
        "micId",
    ]);
});

test("only what was chosen is asked for", () => {
    const form = currentForm({ minFreeMib: 10, useRegion: true }, {}, devices);
    expect(recordingConfig(form, devices, "Sal", [])).toMatchObject({
        tracks: [{ kind: "CAMERA", device_id: "v4l2:2", video_mode: { width: 1920 } }],
        record_clicks: false,
        min_free_disk_mib: 64,
        destination_dir: null,
    });
    const withScreen = recordingConfig({ ...form, cameraId: "", screenId: "x11:0" }, devices, "Sal", []);
    expect(withScreen).toMatchObject({
        tracks: [{ kind: "SCREEN", region: { width: 1280 } }],
        record_clicks: true,
    });
});
