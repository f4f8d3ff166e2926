CREATE TABLE analysis_cuts (
    id TEXT PRIMARY KEY,
    session_id TEXT NOT NULL,
    reason TEXT NOT NULL,
    detector TEXT NOT NULL,
    start_ns INTEGER NOT NULL,
    end_ns INTEGER NOT NULL,
    accepted INTEGER NOT NULL DEFAULT 0,
    -- A new detection leaves the cuts that the user made or moved alone.
    user_modified INTEGER NOT NULL DEFAULT 0,
    data TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_analysis_cuts_session ON analysis_cuts (session_id, start_ns);

CREATE TABLE analysis_vocabulary (
    id TEXT PRIMARY KEY,
    kind TEXT NOT NULL CHECK (kind IN ('TERM', 'REPLACEMENT')),
    term TEXT NOT NULL,
    replacement TEXT,
    created_at TEXT NOT NULL,
    UNIQUE (kind, term)
);
