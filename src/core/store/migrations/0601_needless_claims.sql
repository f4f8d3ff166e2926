-- Until now the program looked for claims again in films that were signed already, when only it had changed their
-- transcript.
INSERT INTO settings (key, value, updated_at)
VALUES (
    'evidence.needless_claims_until', json_quote(strftime('%Y-%m-%dT%H:%M:%fZ')), strftime('%Y-%m-%dT%H:%M:%fZ')
);
