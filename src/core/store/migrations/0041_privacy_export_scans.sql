-- Each rescan of an exported video names the edit revision it analysed, so that
-- the result of an old draft never replaces that of a later version.
CREATE TABLE privacy_export_scans (
    id TEXT PRIMARY KEY,
    piece_id TEXT NOT NULL,
    export_id TEXT,
    edl_id TEXT,
    edl_revision INTEGER,
    file TEXT NOT NULL,
    draft INTEGER NOT NULL DEFAULT 0,
    state TEXT NOT NULL,
    findings INTEGER NOT NULL DEFAULT 0,
    critical INTEGER NOT NULL DEFAULT 0,
    -- Detections that match text which the export itself burned into the video.
    discounted_burned INTEGER NOT NULL DEFAULT 0,
    frames INTEGER NOT NULL DEFAULT 0,
    every_ms INTEGER NOT NULL DEFAULT 1000,
    started_at TEXT NOT NULL,
    finished_at TEXT
);

CREATE INDEX idx_privacy_export_scans_piece ON privacy_export_scans (piece_id, started_at);

ALTER TABLE privacy_finding_meta ADD COLUMN scan_id TEXT;
