-- Which patients' data a decision was about. Of earlier ones nobody knows.
ALTER TABLE evidence_piece_findings ADD COLUMN settled TEXT;
