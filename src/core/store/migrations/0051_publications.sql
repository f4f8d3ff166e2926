-- The text of a publication and its versions are in the script that backs it.
CREATE TABLE publication_meta (
    piece_id TEXT PRIMARY KEY,
    script_id TEXT NOT NULL,
    platform TEXT NOT NULL,
    length_goal TEXT NOT NULL DEFAULT 'LONG',
    origin_kind TEXT NOT NULL DEFAULT 'BLANK',
    origin_id TEXT,
    origin_label TEXT NOT NULL DEFAULT '',
    brief TEXT NOT NULL DEFAULT '',
    variant_axis TEXT,
    include_references INTEGER NOT NULL DEFAULT 1,
    include_coi INTEGER NOT NULL DEFAULT 1,
    number_units INTEGER NOT NULL DEFAULT 1,
    deck_id TEXT,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE UNIQUE INDEX idx_publication_meta_script ON publication_meta (script_id);
