-- Fingerprints are salted digests: they recognise a finding again without
-- storing the data it was about.
CREATE TABLE privacy_finding_meta (
    finding_id TEXT PRIMARY KEY,
    fingerprint TEXT NOT NULL,
    subject_type TEXT NOT NULL,
    subject_id TEXT NOT NULL
);

CREATE INDEX idx_privacy_meta_subject ON privacy_finding_meta (subject_type, subject_id);
CREATE INDEX idx_privacy_meta_fp ON privacy_finding_meta (fingerprint);

-- scope is 'GLOBAL', or 'subject type:subject id' for a decision that holds for
-- that content alone.
CREATE TABLE privacy_memory (
    fingerprint TEXT NOT NULL,
    scope TEXT NOT NULL,
    resolution TEXT NOT NULL,
    note TEXT,
    created_at TEXT NOT NULL,
    PRIMARY KEY (fingerprint, scope)
);

CREATE TABLE privacy_frame_tracks (
    finding_id TEXT NOT NULL,
    at_ns INTEGER NOT NULL,
    x REAL NOT NULL,
    y REAL NOT NULL,
    w REAL NOT NULL,
    h REAL NOT NULL,
    PRIMARY KEY (finding_id, at_ns)
);

-- The providers' keys are kept in the system keychain, never here.
CREATE TABLE ai_providers (
    id TEXT PRIMARY KEY,
    kind TEXT NOT NULL,
    label TEXT NOT NULL,
    base_url TEXT NOT NULL,
    model TEXT NOT NULL,
    enabled INTEGER NOT NULL DEFAULT 1,
    tasks TEXT NOT NULL DEFAULT '[]',
    task_models TEXT NOT NULL DEFAULT '{}',
    timeout_secs INTEGER NOT NULL DEFAULT 120,
    max_output_tokens INTEGER NOT NULL DEFAULT 8000,
    input_price_per_mtok REAL,
    output_price_per_mtok REAL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);
