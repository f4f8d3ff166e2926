-- Whether somebody has taken the source off the claim (1), and whether it was retracted then (2): the sentence
-- needs another one, or other words.
ALTER TABLE evidence_settled_links ADD COLUMN removal INTEGER NOT NULL DEFAULT 0;
