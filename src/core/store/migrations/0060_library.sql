-- key is 'provider:line id:query'.
CREATE TABLE idea_feeds (
    key TEXT PRIMARY KEY,
    line_id TEXT,
    kind TEXT NOT NULL,
    target TEXT NOT NULL,
    last_checked_at TEXT,
    last_success_at TEXT,
    failures INTEGER NOT NULL DEFAULT 0,
    next_attempt_at TEXT,
    last_error TEXT,
    last_count INTEGER NOT NULL DEFAULT 0
);

CREATE INDEX idx_idea_feeds_line ON idea_feeds (line_id);

CREATE TABLE onetake_proposals (
    id TEXT PRIMARY KEY,
    session_id TEXT NOT NULL,
    kind TEXT NOT NULL,
    status TEXT NOT NULL,
    piece_id TEXT,
    data TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_onetake_session ON onetake_proposals (session_id, status);
