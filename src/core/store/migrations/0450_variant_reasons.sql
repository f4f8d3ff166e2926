-- Why the author says that a variant means the same as its original, and of which texts he said so.
CREATE TABLE publication_variant_reasons (
    piece_id TEXT PRIMARY KEY,
    reason TEXT NOT NULL,
    texts_sha256 TEXT NOT NULL,
    created_at TEXT NOT NULL
);
