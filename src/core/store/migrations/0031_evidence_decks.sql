-- The claims themselves are ordinary claims of the piece; this is only where in
-- a deck each was found.
CREATE TABLE evidence_deck_claims (
    claim_id TEXT PRIMARY KEY,
    piece_id TEXT NOT NULL,
    deck_id TEXT NOT NULL,
    slide_id TEXT NOT NULL,
    slide_number INTEGER NOT NULL,
    element_id TEXT NOT NULL,
    updated_at TEXT NOT NULL
);

CREATE INDEX idx_evidence_deck_claims_piece ON evidence_deck_claims (piece_id);

-- The decks as each signature saw them, so that a review can name the deck whose
-- change ended the signature.
CREATE TABLE evidence_review_decks (
    review_event_id TEXT NOT NULL,
    deck_id TEXT NOT NULL,
    title TEXT NOT NULL,
    revision INTEGER NOT NULL,
    content_hash TEXT NOT NULL,
    PRIMARY KEY (review_event_id, deck_id)
);
