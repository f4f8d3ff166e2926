// Written by ./dev build from the records and methods of the backend.

export type AppError = {
    code: ErrorCode;
    message: string;
    detail?: string | null;
    recovery?: string | null;
    retryable: boolean;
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

export type ReviewInvalidated = {
    piece_ids: string[];
    reason: string;
};

export type SettingSetArgs = {
    key: string;
    value: unknown;
};

export type AppEvent =
    | { type: "JOB_UPDATED"; payload: Job }
    | { type: "ENTITY_CHANGED"; payload: EntityChanged }
    | { type: "REVIEW_INVALIDATED"; payload: ReviewInvalidated }
    | { type: "GUARDIAN_ALERT_RAISED"; payload: GuardianAlertRaised }
    | { type: "CONNECTIVITY_CHANGED"; payload: ConnectivityChanged }
    | { type: "NOTICE"; payload: Notice };

export type Methods = {
    "settings.get": { args: KeyArg; result: unknown };
    "settings.set": { args: SettingSetArgs; result: null };
};
