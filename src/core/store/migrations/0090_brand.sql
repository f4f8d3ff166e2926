CREATE TABLE brand_kits (
    identity_id TEXT PRIMARY KEY,
    revision INTEGER NOT NULL DEFAULT 1,
    data TEXT NOT NULL,
    -- The history version in force while undo steps are chained; NULL is the
    -- latest.
    undo_cursor INTEGER,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE TABLE brand_fonts (
    id TEXT PRIMARY KEY,
    -- Name 1 of the font's name table, by which the subtitle renderer finds it.
    family TEXT NOT NULL,
    style TEXT NOT NULL,
    display_name TEXT NOT NULL,
    weight INTEGER NOT NULL,
    italic INTEGER NOT NULL DEFAULT 0,
    format TEXT NOT NULL,
    path TEXT NOT NULL,
    sha256 TEXT NOT NULL UNIQUE,
    size_bytes INTEGER NOT NULL,
    original_name TEXT NOT NULL,
    license TEXT NOT NULL,
    source_url TEXT,
    embedding TEXT NOT NULL,
    subsetting INTEGER NOT NULL DEFAULT 1,
    missing_glyphs TEXT NOT NULL DEFAULT '',
    created_at TEXT NOT NULL
);

-- id is the id of the logo's row in assets.
CREATE TABLE brand_logos (
    id TEXT PRIMARY KEY,
    origin TEXT NOT NULL,
    format TEXT NOT NULL,
    path TEXT NOT NULL,
    sha256 TEXT NOT NULL,
    width INTEGER NOT NULL,
    height INTEGER NOT NULL,
    original_name TEXT NOT NULL DEFAULT '',
    license TEXT NOT NULL,
    source_url TEXT,
    notes TEXT NOT NULL DEFAULT '[]',
    created_at TEXT NOT NULL
);

CREATE INDEX idx_brand_logos_sha ON brand_logos (sha256);

CREATE TABLE brand_exports (
    id TEXT PRIMARY KEY,
    batch_id TEXT NOT NULL,
    kit_revision INTEGER NOT NULL,
    kind TEXT NOT NULL,
    file_name TEXT NOT NULL,
    path TEXT NOT NULL,
    size_bytes INTEGER NOT NULL,
    sha256 TEXT NOT NULL,
    created_at TEXT NOT NULL
);

CREATE INDEX idx_brand_exports_batch ON brand_exports (batch_id);
