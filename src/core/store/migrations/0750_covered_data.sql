-- Whether a datum is covered is seen in each piece, and no longer said once and for all.
UPDATE privacy_findings
SET resolution = 'PENDING',
    data = json_set(data, '$.resolution', 'PENDING', '$.resolved_at', NULL, '$.resolution_note', NULL)
WHERE resolution = 'REDACTED' AND data -> 'location' ->> 'type' = 'FRAME';
