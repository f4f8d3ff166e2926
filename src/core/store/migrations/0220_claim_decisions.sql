-- What people have decided about the claims that are found by themselves, so that no search undoes it.

-- Sources that a search has linked, or somebody has removed: none links them again. Whatever other links a
-- claim has were made by hand.
CREATE TABLE evidence_settled_links (
    claim_id TEXT NOT NULL,
    source_id TEXT NOT NULL,
    PRIMARY KEY (claim_id, source_id)
);

-- Claims that somebody has added or worded anew, until their sentence is found.
CREATE TABLE evidence_unfound_claims (
    claim_id TEXT PRIMARY KEY
);

-- Sentences that are to make no claim in a script or a piece, by their SHA-256.
CREATE TABLE evidence_excluded_sentences (
    owner_id TEXT NOT NULL,
    sentence TEXT NOT NULL,
    PRIMARY KEY (owner_id, sentence)
);
