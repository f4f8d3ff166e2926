-- SQLite reads through a long text to reach what stands behind it. So what each save asks stands before it.
CREATE TABLE edls_in_order (
    id TEXT PRIMARY KEY,
    piece_id TEXT,
    session_id TEXT,
    revision INTEGER NOT NULL DEFAULT 1,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    data TEXT NOT NULL
);

INSERT INTO edls_in_order
SELECT id, piece_id, session_id, coalesce(iif(json_valid(data), data ->> 'revision', 1), 1), created_at, updated_at, data
FROM edls;
DROP TABLE edls;
ALTER TABLE edls_in_order RENAME TO edls;
CREATE INDEX idx_edls_piece ON edls (piece_id);
CREATE INDEX idx_edls_session ON edls (session_id);

-- Edit lists are told apart by their revision, all others by updated_at. What is the same as a version isn't kept
-- twice.
CREATE TABLE replaced_in_order (
    entity_type TEXT NOT NULL,
    entity_id TEXT NOT NULL,
    stamp TEXT NOT NULL,
    replaced_at TEXT NOT NULL,
    version INTEGER,
    snapshot TEXT,
    PRIMARY KEY (entity_type, entity_id, stamp)
);

INSERT OR REPLACE INTO replaced_in_order
SELECT entity_type, entity_id,
       coalesce(iif(entity_type = 'edl' AND json_valid(snapshot), snapshot ->> 'revision', NULL), updated_at),
       replaced_at, NULL, snapshot
FROM replaced_states;
DROP TABLE replaced_states;
ALTER TABLE replaced_in_order RENAME TO replaced_states;

-- Holds all that the list of versions shows.
DROP INDEX idx_history_entity;
CREATE INDEX idx_history_entity ON entity_history (entity_type, entity_id, version, summary, created_at);
