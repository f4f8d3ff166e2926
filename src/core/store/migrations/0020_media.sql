-- The JSON columns are filled one by one as the session is processed.
CREATE TABLE media_session_state (
    session_id TEXT PRIMARY KEY,
    ingest TEXT,
    derivatives TEXT,
    pipeline TEXT,
    updated_at TEXT NOT NULL
);

CREATE TABLE media_export_batches (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    output_dir TEXT NOT NULL,
    final_export INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL
);
