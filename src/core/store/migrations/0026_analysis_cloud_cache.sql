-- The answers themselves are files of the cache folder; key is the SHA-256 of
-- the audio sent together with the language, the vocabulary and the model.
CREATE TABLE analysis_cloud_transcripts (
    key TEXT PRIMARY KEY,
    seconds INTEGER NOT NULL,
    bytes INTEGER NOT NULL,
    hits INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL,
    last_used_at TEXT NOT NULL
);

CREATE INDEX idx_analysis_cloud_transcripts_used ON analysis_cloud_transcripts (last_used_at);
