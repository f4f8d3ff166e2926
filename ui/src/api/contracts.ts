// Written by ./dev build from the records and methods of the backend.

export type AppError = {
    code: ErrorCode;
    message: string;
    detail?: string | null;
    recovery?: string | null;
    retryable: boolean;
};

export type CaptureIncident = {
    at_ns: number;
    wallclock: string;
    kind: IncidentKind;
    track_id: string | null;
    message: string;
    outcome: string;
};

export type CaptureMeters = {
    session_id: string;
    elapsed_ns: number;
    audio_peak_db: number | null;
    audio_rms_db: number | null;
    audio_clipping: boolean;
    video_fps: number | null;
    frames_dropped: number;
    disk_free_bytes: number;
    disk_seconds_left: number | null;
    bytes_written: number;
    track_health: TrackStatus[];
};

export type ConnectivityChanged = {
    online: boolean;
};

export type EntityChanged = {
    entity: string;
    id: string;
};

export type ErrorCode = "INVALID_INPUT" | "NOT_FOUND" | "CONFLICT" | "PERMISSION_DENIED" | "DEVICE_UNAVAILABLE" | "DEVICE_BUSY" | "DISK_FULL" | "IO" | "DATABASE" | "INTEGRITY" | "CANCELLED" | "TIMEOUT" | "NETWORK" | "OFFLINE" | "RATE_LIMITED" | "PROVIDER_ERROR" | "EGRESS_BLOCKED" | "PRIVACY_BLOCKED" | "CONSENT_REQUIRED" | "REVIEW_REQUIRED" | "MODEL_MISSING" | "UNSUPPORTED" | "EXTERNAL_TOOL" | "INTERNAL";

export type GuardianAlertRaised = {
    alert_id: string;
};

export type IncidentKind = "DEVICE_DISCONNECTED" | "DEVICE_CHANGED" | "DEVICE_BUSY" | "PERMISSION_REVOKED" | "DROPPED_FRAMES" | "ENCODER_OVERLOAD" | "DISK_LOW" | "DISK_FULL" | "PROCESS_CRASHED" | "SYSTEM_SUSPEND" | "DISPLAY_CHANGED" | "BATTERY_LOW" | "PROTECTED_WINDOW" | "OTHER";

export type IncidentRecorded = {
    session_id: string;
    incident: CaptureIncident;
};

export type Job = {
    id: string;
    kind: string;
    class: JobClass;
    title: string;
    state: JobState;
    progress: number | null;
    step: string | null;
    project_id: string | null;
    subject: string | null;
    error: AppError | null;
    result: unknown | null;
    attempt: number;
    cancellable: boolean;
    created_at: string;
    started_at: string | null;
    finished_at: string | null;
};

export type JobClass = "HEAVY" | "NETWORK" | "LIGHT";

export type JobState = "QUEUED" | "RUNNING" | "SUCCEEDED" | "FAILED" | "CANCELLED" | "INTERRUPTED";

export type KeyArg = {
    key: string;
};

export type Notice = {
    level: string;
    message: string;
};

export type PrompterProgress = {
    session_id: string;
    script_id: string;
    word_index: number;
    confidence: number;
    mode: string;
};

export type RecordingStateChanged = {
    session_id: string;
    state: SessionState;
};

export type ReviewInvalidated = {
    piece_ids: string[];
    reason: string;
};

export type SessionState = "IDLE" | "PREFLIGHT" | "READY" | "RECORDING" | "PAUSED" | "FINALIZING" | "RECOVERABLE" | "READY_TO_EDIT" | "FAILED";

export type SettingSetArgs = {
    key: string;
    value: unknown;
};

export type TrackHealth = "OK" | "DEGRADED" | "STALLED" | "LOST" | "STOPPED";

export type TrackKind = "CAMERA" | "SCREEN" | "MICROPHONE" | "SYSTEM_AUDIO" | "CLICKS";

export type TrackStatus = {
    track_id: string;
    kind: TrackKind;
    health: TrackHealth;
    segments: number;
};

export type AppEvent =
    | { type: "JOB_UPDATED"; payload: Job }
    | { type: "RECORDING_STATE_CHANGED"; payload: RecordingStateChanged }
    | { type: "CAPTURE_METERS"; payload: CaptureMeters }
    | { type: "CAPTURE_INCIDENT"; payload: IncidentRecorded }
    | { type: "PROMPTER_PROGRESS"; payload: PrompterProgress }
    | { type: "ENTITY_CHANGED"; payload: EntityChanged }
    | { type: "REVIEW_INVALIDATED"; payload: ReviewInvalidated }
    | { type: "GUARDIAN_ALERT_RAISED"; payload: GuardianAlertRaised }
    | { type: "CONNECTIVITY_CHANGED"; payload: ConnectivityChanged }
    | { type: "NOTICE"; payload: Notice };

export type Methods = {
    "settings.get": { args: KeyArg; result: unknown };
    "settings.set": { args: SettingSetArgs; result: null };
};
