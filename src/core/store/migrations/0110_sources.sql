-- By this a source without DOI and PMID is found again.
ALTER TABLE sources ADD COLUMN openalex_id TEXT;

UPDATE sources SET openalex_id = data ->> '$.openalex_id' WHERE json_valid(data);

CREATE INDEX idx_sources_openalex ON sources (openalex_id);

-- The identifier that somebody gave for a reference, until a service confirms it.
ALTER TABLE evidence_source_meta ADD COLUMN declared_identifier TEXT;

ALTER TABLE guardian_watches ADD COLUMN updated_at TEXT NOT NULL DEFAULT '';
