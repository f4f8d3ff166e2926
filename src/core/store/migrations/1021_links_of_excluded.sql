-- What a sentence had been linked with when it was excluded, for when it is reviewed again.
ALTER TABLE evidence_excluded_sentences ADD COLUMN links TEXT NOT NULL DEFAULT '[]';
