-- The sentences that left with a piece when it was signed, so that whoever signs it again sees what is new.
CREATE TABLE evidence_signed_texts (
    review_event_id TEXT PRIMARY KEY,
    sentences TEXT NOT NULL
);

-- At first a signature named the places of a deck's pictures, which may move: as what the same deck is known
-- since then. Empty when nobody can tell.
ALTER TABLE evidence_review_decks ADD COLUMN known_as TEXT;
