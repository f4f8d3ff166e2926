-- Some saves that failed halfway have left a deck whose text is older than its row. The
-- page only knows the text, so no later save would be taken.
UPDATE decks
SET revision = data ->> '$.revision'
WHERE iif(json_valid(data), data ->> '$.revision', revision) <> revision;
