-- Whoever has a signed piece open hears once that its approval has ended.
ALTER TABLE review_events ADD COLUMN is_end_told INTEGER NOT NULL DEFAULT 0;

-- The version of the source that the pieces citing it were last reviewed with.
ALTER TABLE evidence_source_meta ADD COLUMN reviewed_version INTEGER;
