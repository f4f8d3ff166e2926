-- A sentence is looked for among all that somebody has confirmed.
CREATE INDEX idx_claim_confirmations_fingerprint ON evidence_claim_confirmations (fingerprint);
