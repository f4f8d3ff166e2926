CREATE TABLE search_strategies (
    id TEXT PRIMARY KEY,
    focus_area_id TEXT,
    provider TEXT,
    data TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_strategies_area ON search_strategies (focus_area_id);
