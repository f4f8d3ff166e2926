-- A deck without a piece is a loose deck.
ALTER TABLE decks ADD COLUMN piece_id TEXT;

CREATE INDEX idx_decks_piece ON decks (piece_id);

-- Decks generated from a publication's text so far are known only to the
-- publication. Should several publications name one deck, any of them will do.
UPDATE decks
SET piece_id = (
    SELECT publication_meta.piece_id
    FROM publication_meta
    WHERE publication_meta.deck_id = decks.id
    LIMIT 1
)
WHERE piece_id IS NULL
    AND id IN (SELECT deck_id FROM publication_meta WHERE deck_id IS NOT NULL);

-- The stored deck repeats the column.
UPDATE decks
SET data = json_set(data, '$.piece_id', piece_id)
WHERE piece_id IS NOT NULL;
