-- By which old answers are found without reading the others, which are long.
CREATE INDEX idx_evidence_http_cache_age ON evidence_http_cache (fetched_at);
