-- What a script said when a text was made from it, so that the author hears of what he has changed there since.
CREATE TABLE publication_script_states (
    piece_id TEXT PRIMARY KEY,
    sentences TEXT NOT NULL
);
