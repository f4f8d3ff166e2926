-- Document tables, all of the shape of editorial_lines.

CREATE TABLE recording_sessions (
    id TEXT PRIMARY KEY,
    project_id TEXT,
    state TEXT,
    data TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_sessions_project ON recording_sessions (project_id);
CREATE INDEX idx_sessions_state ON recording_sessions (state);

CREATE TABLE scripts (
    id TEXT PRIMARY KEY,
    project_id TEXT,
    line_id TEXT,
    status TEXT,
    data TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_scripts_project ON scripts (project_id);
CREATE INDEX idx_scripts_line ON scripts (line_id);
CREATE INDEX idx_scripts_status ON scripts (status);

CREATE TABLE transcripts (
    id TEXT PRIMARY KEY,
    session_id TEXT,
    data TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_transcripts_session ON transcripts (session_id);

CREATE TABLE sources (
    id TEXT PRIMARY KEY,
    doi TEXT,
    pmid TEXT,
    data TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_sources_doi ON sources (doi);
CREATE INDEX idx_sources_pmid ON sources (pmid);

CREATE TABLE evidence_spans (
    id TEXT PRIMARY KEY,
    source_id TEXT,
    data TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_spans_source ON evidence_spans (source_id);

CREATE TABLE claims (
    id TEXT PRIMARY KEY,
    piece_id TEXT,
    script_id TEXT,
    session_id TEXT,
    status TEXT,
    data TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_claims_piece ON claims (piece_id);
CREATE INDEX idx_claims_script ON claims (script_id);
CREATE INDEX idx_claims_session ON claims (session_id);

CREATE TABLE edls (
    id TEXT PRIMARY KEY,
    piece_id TEXT,
    session_id TEXT,
    data TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_edls_piece ON edls (piece_id);
CREATE INDEX idx_edls_session ON edls (session_id);

CREATE TABLE clip_candidates (
    id TEXT PRIMARY KEY,
    session_id TEXT,
    status TEXT,
    data TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_candidates_session ON clip_candidates (session_id);

CREATE TABLE privacy_findings (
    id TEXT PRIMARY KEY,
    subject_type TEXT,
    subject_id TEXT,
    resolution TEXT,
    data TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_privacy_subject ON privacy_findings (subject_type, subject_id);

CREATE TABLE review_events (
    id TEXT PRIMARY KEY,
    piece_id TEXT,
    data TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_review_events_piece ON review_events (piece_id);

CREATE TABLE conflicts (
    id TEXT PRIMARY KEY,
    identity_id TEXT,
    data TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE TABLE ideas (
    id TEXT PRIMARY KEY,
    line_id TEXT,
    status TEXT,
    data TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_ideas_line ON ideas (line_id);
CREATE INDEX idx_ideas_status ON ideas (status);

-- id is the id of the identity that the profile belongs to.
CREATE TABLE brand_profiles (
    id TEXT PRIMARY KEY,
    data TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE TABLE export_jobs (
    id TEXT PRIMARY KEY,
    piece_id TEXT,
    batch_id TEXT,
    data TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_exports_piece ON export_jobs (piece_id);
CREATE INDEX idx_exports_batch ON export_jobs (batch_id);
