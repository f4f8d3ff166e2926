-- What the order of ideas rests on. Of thousands of sources it is read from the index alone: most of each source is its
-- abstract.
ALTER TABLE sources ADD COLUMN evidence_type TEXT;
ALTER TABLE sources ADD COLUMN notices TEXT;

UPDATE sources SET evidence_type = data ->> '$.evidence_type', notices = data -> '$.notices' WHERE json_valid(data);

CREATE INDEX idx_sources_judgement ON sources (id, evidence_type, notices);
