CREATE TABLE evidence_http_cache (
    url TEXT PRIMARY KEY,
    etag TEXT,
    status INTEGER NOT NULL,
    body TEXT NOT NULL,
    fetched_at TEXT NOT NULL
);

CREATE TABLE evidence_source_meta (
    source_id TEXT PRIMARY KEY,
    declared_title TEXT,
    resolved_title TEXT,
    validation_note TEXT,
    fulltext TEXT,
    fulltext_origin TEXT,
    fulltext_license TEXT,
    fulltext_added_at TEXT,
    updated_at TEXT NOT NULL
);

-- Written on a person's confirmation only, never on a model's answer.
CREATE TABLE evidence_claim_confirmations (
    claim_id TEXT PRIMARY KEY,
    fingerprint TEXT NOT NULL,
    reviewer_name TEXT NOT NULL,
    note TEXT NOT NULL DEFAULT '',
    confirmed_at TEXT NOT NULL
);

-- Findings about a whole piece; those about one claim are kept in the claim.
CREATE TABLE evidence_piece_findings (
    piece_id TEXT NOT NULL,
    finding_key TEXT NOT NULL,
    resolved INTEGER NOT NULL DEFAULT 0,
    resolution_note TEXT,
    updated_at TEXT NOT NULL,
    PRIMARY KEY (piece_id, finding_key)
);

CREATE TABLE evidence_ai_pending (
    token TEXT PRIMARY KEY,
    context TEXT NOT NULL,
    created_at TEXT NOT NULL
);

CREATE TABLE guardian_watches (
    id TEXT PRIMARY KEY,
    kind TEXT NOT NULL,
    target TEXT NOT NULL,
    enabled INTEGER NOT NULL DEFAULT 1,
    data TEXT NOT NULL,
    created_at TEXT NOT NULL,
    UNIQUE (kind, target)
);

CREATE TABLE guardian_alerts (
    id TEXT PRIMARY KEY,
    watch_id TEXT NOT NULL REFERENCES guardian_watches (id) ON DELETE CASCADE,
    kind TEXT NOT NULL,
    dedupe_key TEXT NOT NULL,
    acknowledged INTEGER NOT NULL DEFAULT 0,
    data TEXT NOT NULL,
    detected_at TEXT NOT NULL,
    UNIQUE (watch_id, dedupe_key)
);

CREATE INDEX idx_guardian_alerts_ack ON guardian_alerts (acknowledged, detected_at);

-- What a watched query has already returned, to tell new articles from known
-- ones.
CREATE TABLE guardian_seen (
    watch_id TEXT NOT NULL REFERENCES guardian_watches (id) ON DELETE CASCADE,
    external_id TEXT NOT NULL,
    first_seen_at TEXT NOT NULL,
    PRIMARY KEY (watch_id, external_id)
);
