-- What a source backed in a publication when the paragraph with it was deleted. While none of these sentences
-- is there again, the source stays with the text but isn't among its references.
CREATE TABLE publication_resting_sources (
    script_id TEXT NOT NULL,
    source_id TEXT NOT NULL,
    sentence TEXT NOT NULL,
    PRIMARY KEY (script_id, source_id, sentence)
);
