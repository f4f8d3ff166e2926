CREATE TABLE decks (
    id TEXT PRIMARY KEY,
    project_id TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
    title TEXT NOT NULL,
    kind TEXT NOT NULL,
    revision INTEGER NOT NULL DEFAULT 1,
    slide_count INTEGER NOT NULL DEFAULT 0,
    data TEXT NOT NULL,
    archived INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_decks_project ON decks (project_id);
CREATE INDEX idx_decks_updated ON decks (updated_at);

CREATE TABLE deck_templates (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    description TEXT NOT NULL DEFAULT '',
    kind TEXT NOT NULL,
    format_id TEXT NOT NULL,
    slide_count INTEGER NOT NULL DEFAULT 0,
    data TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE TABLE deck_images (
    id TEXT PRIMARY KEY,
    project_id TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
    path TEXT NOT NULL,
    sha256 TEXT NOT NULL,
    mime TEXT NOT NULL,
    size_bytes INTEGER NOT NULL,
    width INTEGER NOT NULL,
    height INTEGER NOT NULL,
    original_name TEXT NOT NULL,
    license TEXT NOT NULL,
    source_url TEXT,
    created_at TEXT NOT NULL
);

CREATE INDEX idx_deck_images_project ON deck_images (project_id);
CREATE UNIQUE INDEX idx_deck_images_sha ON deck_images (project_id, sha256);

CREATE TABLE deck_exports (
    id TEXT PRIMARY KEY,
    deck_id TEXT NOT NULL REFERENCES decks (id) ON DELETE CASCADE,
    batch_id TEXT NOT NULL,
    deck_revision INTEGER NOT NULL,
    format TEXT NOT NULL,
    file_name TEXT NOT NULL,
    path TEXT NOT NULL,
    size_bytes INTEGER NOT NULL,
    sha256 TEXT NOT NULL,
    created_at TEXT NOT NULL
);

CREATE INDEX idx_deck_exports_deck ON deck_exports (deck_id, created_at);
CREATE INDEX idx_deck_exports_batch ON deck_exports (batch_id);
