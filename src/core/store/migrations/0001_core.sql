CREATE TABLE identities (
    id TEXT PRIMARY KEY,
    display_name TEXT NOT NULL,
    orcid_id TEXT,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

-- A document table: data holds the whole record, the columns between id and
-- data repeat fields of it so that rows can be filtered. Documents carry no
-- foreign keys, so they outlive the rows they name.
CREATE TABLE editorial_lines (
    id TEXT PRIMARY KEY,
    identity_id TEXT,
    data TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_lines_identity ON editorial_lines (identity_id);

CREATE TABLE series (
    id TEXT PRIMARY KEY,
    line_id TEXT NOT NULL REFERENCES editorial_lines (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    description TEXT NOT NULL DEFAULT '',
    created_at TEXT NOT NULL
);

CREATE INDEX idx_series_line ON series (line_id);

CREATE TABLE projects (
    id TEXT PRIMARY KEY,
    identity_id TEXT NOT NULL REFERENCES identities (id) ON DELETE CASCADE,
    line_id TEXT REFERENCES editorial_lines (id) ON DELETE SET NULL,
    series_id TEXT REFERENCES series (id) ON DELETE SET NULL,
    name TEXT NOT NULL,
    description TEXT NOT NULL DEFAULT '',
    root_dir TEXT NOT NULL,
    status TEXT NOT NULL DEFAULT 'PROPOSAL',
    tags TEXT NOT NULL DEFAULT '[]',
    archived INTEGER NOT NULL DEFAULT 0,
    -- Deletion is logical: the files in root_dir stay untouched.
    deleted_at TEXT,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_projects_line ON projects (line_id);
CREATE INDEX idx_projects_status ON projects (status);

CREATE TABLE content_pieces (
    id TEXT PRIMARY KEY,
    project_id TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
    kind TEXT NOT NULL,
    title TEXT NOT NULL,
    status TEXT NOT NULL DEFAULT 'PROPOSAL',
    review_status TEXT NOT NULL DEFAULT 'NO_EVALUADO',
    script_id TEXT,
    session_id TEXT,
    edl_id TEXT,
    audience TEXT,
    scheduled_for TEXT,
    derived_from_piece_id TEXT REFERENCES content_pieces (id) ON DELETE SET NULL,
    tags TEXT NOT NULL DEFAULT '[]',
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_pieces_project ON content_pieces (project_id);
CREATE INDEX idx_pieces_status ON content_pieces (status);
CREATE INDEX idx_pieces_session ON content_pieces (session_id);
CREATE INDEX idx_pieces_scheduled ON content_pieces (scheduled_for);

CREATE TABLE assets (
    id TEXT PRIMARY KEY,
    project_id TEXT REFERENCES projects (id) ON DELETE SET NULL,
    class TEXT NOT NULL,
    kind TEXT NOT NULL,
    path TEXT NOT NULL,
    size_bytes INTEGER NOT NULL DEFAULT 0,
    sha256 TEXT,
    mime TEXT,
    duration_ms REAL,
    width INTEGER,
    height INTEGER,
    derived_from TEXT REFERENCES assets (id) ON DELETE SET NULL,
    license TEXT,
    present INTEGER NOT NULL DEFAULT 1,
    created_at TEXT NOT NULL
);

CREATE INDEX idx_assets_project ON assets (project_id);
CREATE INDEX idx_assets_class ON assets (class);
CREATE INDEX idx_assets_sha ON assets (sha256);

-- One file may serve several pieces, and one piece in several roles, without
-- being copied.
CREATE TABLE piece_assets (
    piece_id TEXT NOT NULL REFERENCES content_pieces (id) ON DELETE CASCADE,
    asset_id TEXT NOT NULL REFERENCES assets (id) ON DELETE CASCADE,
    role TEXT NOT NULL DEFAULT 'media',
    PRIMARY KEY (piece_id, asset_id, role)
);

CREATE TABLE jobs (
    id TEXT PRIMARY KEY,
    kind TEXT NOT NULL,
    class TEXT NOT NULL,
    title TEXT NOT NULL,
    state TEXT NOT NULL,
    progress REAL,
    step TEXT,
    project_id TEXT,
    subject TEXT,
    payload TEXT NOT NULL DEFAULT 'null',
    error TEXT,
    result TEXT,
    attempt INTEGER NOT NULL DEFAULT 1,
    cancellable INTEGER NOT NULL DEFAULT 1,
    created_at TEXT NOT NULL,
    started_at TEXT,
    finished_at TEXT
);

CREATE INDEX idx_jobs_state ON jobs (state);
CREATE INDEX idx_jobs_subject ON jobs (kind, subject);

-- detail holds identifiers, counts and hashes only, never sensitive content.
CREATE TABLE audit_events (
    id TEXT PRIMARY KEY,
    schema_version INTEGER NOT NULL,
    kind TEXT NOT NULL,
    at TEXT NOT NULL,
    project_id TEXT,
    subject TEXT,
    detail TEXT NOT NULL DEFAULT '{}'
);

CREATE INDEX idx_audit_kind_at ON audit_events (kind, at);

CREATE TABLE settings (
    key TEXT PRIMARY KEY,
    value TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE TABLE feedback_events (
    id TEXT PRIMARY KEY,
    subject_type TEXT NOT NULL,
    subject_id TEXT NOT NULL,
    signal TEXT NOT NULL,
    line_id TEXT,
    reason TEXT,
    features TEXT NOT NULL DEFAULT '[]',
    created_at TEXT NOT NULL
);

CREATE INDEX idx_feedback_subject ON feedback_events (subject_type, subject_id);
CREATE INDEX idx_feedback_line ON feedback_events (line_id);

CREATE TABLE consent_decisions (
    id TEXT PRIMARY KEY,
    scope TEXT NOT NULL,
    project_id TEXT,
    task TEXT NOT NULL,
    provider TEXT NOT NULL,
    destination_host TEXT NOT NULL,
    granted INTEGER NOT NULL,
    payload_sha256 TEXT,
    payload_chars INTEGER NOT NULL DEFAULT 0,
    decided_at TEXT NOT NULL,
    revoked_at TEXT
);

CREATE INDEX idx_consent_project ON consent_decisions (project_id, task, provider);

-- Holds no bodies, no query parameters and no secrets: path is the URL path
-- without its query.
CREATE TABLE egress_log (
    id TEXT PRIMARY KEY,
    at TEXT NOT NULL,
    category TEXT NOT NULL,
    host TEXT NOT NULL,
    method TEXT NOT NULL,
    path TEXT NOT NULL,
    verdict TEXT NOT NULL,
    request_bytes INTEGER NOT NULL DEFAULT 0,
    content_type TEXT,
    status INTEGER,
    consent_id TEXT,
    origin TEXT NOT NULL
);

CREATE INDEX idx_egress_at ON egress_log (at);

CREATE TABLE entity_history (
    id TEXT PRIMARY KEY,
    entity_type TEXT NOT NULL,
    entity_id TEXT NOT NULL,
    version INTEGER NOT NULL,
    summary TEXT NOT NULL DEFAULT '',
    snapshot TEXT NOT NULL,
    created_at TEXT NOT NULL
);

-- Not unique: the writer keeps the numbering.
CREATE INDEX idx_history_entity ON entity_history (entity_type, entity_id, version);

CREATE VIRTUAL TABLE search_index USING fts5 (
    entity_type UNINDEXED,
    entity_id UNINDEXED,
    project_id UNINDEXED,
    title,
    body,
    tokenize = 'unicode61 remove_diacritics 2'
);
