CREATE TABLE script_comments (
    id TEXT PRIMARY KEY,
    script_id TEXT NOT NULL,
    block_id TEXT,
    body TEXT NOT NULL,
    resolved INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_script_comments_script ON script_comments (script_id, created_at);

CREATE TABLE script_provenance (
    script_id TEXT NOT NULL,
    block_id TEXT NOT NULL,
    session_id TEXT NOT NULL,
    transcript_id TEXT NOT NULL,
    start_ns INTEGER NOT NULL,
    end_ns INTEGER NOT NULL,
    PRIMARY KEY (script_id, block_id)
);

CREATE TABLE script_imports (
    script_id TEXT PRIMARY KEY,
    format TEXT NOT NULL,
    file_name TEXT NOT NULL,
    sha256 TEXT NOT NULL,
    chars INTEGER NOT NULL,
    warnings TEXT NOT NULL DEFAULT '[]',
    imported_at TEXT NOT NULL
);

CREATE TABLE editorial_memory (
    id TEXT PRIMARY KEY,
    kind TEXT NOT NULL,
    line_id TEXT,
    key TEXT NOT NULL,
    value TEXT NOT NULL DEFAULT '',
    note TEXT NOT NULL DEFAULT '',
    origin TEXT NOT NULL,
    weight REAL NOT NULL DEFAULT 1.0,
    hits INTEGER NOT NULL DEFAULT 1,
    expires_at TEXT,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_memory_kind ON editorial_memory (kind, line_id);

-- NULLs count as distinct in a unique index; IFNULL keeps the items without a
-- line unique too.
CREATE UNIQUE INDEX idx_memory_unique ON editorial_memory (kind, IFNULL(line_id, ''), key);
