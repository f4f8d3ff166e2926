-- Written only from a real answer of the NLM: a row here is the proof of origin
-- of a confirmed term.
CREATE TABLE library_mesh_descriptors (
    ui TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    data TEXT NOT NULL,
    retrieved_at TEXT NOT NULL
);

CREATE TABLE library_focus_area_meta (
    area_id TEXT PRIMARY KEY,
    mesh_status TEXT NOT NULL,
    search_term TEXT,
    updated_at TEXT NOT NULL
);

CREATE TABLE novelty_strategy_state (
    strategy_id TEXT PRIMARY KEY,
    failures INTEGER NOT NULL DEFAULT 0,
    next_attempt_at TEXT,
    last_error TEXT,
    last_success_at TEXT,
    last_total INTEGER,
    last_sent TEXT,
    last_translation TEXT,
    warnings TEXT NOT NULL DEFAULT '[]'
);

-- Several strategies may bring the same source; each keeps its own row, so that
-- the user can see why a source appears.
CREATE TABLE novelty_hits (
    strategy_id TEXT NOT NULL,
    source_id TEXT NOT NULL,
    focus_area_id TEXT NOT NULL,
    provider TEXT NOT NULL,
    purpose TEXT NOT NULL,
    position INTEGER NOT NULL,
    first_seen_at TEXT NOT NULL,
    last_seen_at TEXT NOT NULL,
    PRIMARY KEY (strategy_id, source_id)
);

CREATE INDEX idx_novelty_hits_area ON novelty_hits (focus_area_id);
CREATE INDEX idx_novelty_hits_source ON novelty_hits (source_id);

CREATE TABLE library_ai_pending (
    token TEXT PRIMARY KEY,
    context TEXT NOT NULL,
    created_at TEXT NOT NULL
);
