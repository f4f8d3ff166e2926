-- What had been said of a mere notice silenced critical data too. The audit, which is written right behind each
-- decision, tells which of them were about notices.
UPDATE privacy_memory SET scope = iif(scope = 'GLOBAL', 'NOTICES', 'NOTICES:' || scope)
WHERE scope NOT LIKE 'NOTICES%'
    AND (
        SELECT detail ->> 'severity' FROM audit_events
        WHERE kind = 'USER_APPROVED' AND at >= privacy_memory.created_at
            AND iif(json_valid(detail), detail ->> 'action', '') = 'privacy_finding_resolved'
        ORDER BY at LIMIT 1
    ) IN ('MEDIUM', 'LOW');

UPDATE privacy_findings
SET resolution = 'PENDING', data = json_set(data, '$.resolution', 'PENDING', '$.resolved_at', NULL)
WHERE resolution IN ('DISMISSED_FALSE_POSITIVE', 'ACCEPTED_RISK') AND data ->> 'severity' = 'CRITICAL'
    AND id IN (
        SELECT finding_id FROM privacy_finding_meta JOIN privacy_memory USING (fingerprint)
        WHERE scope = 'NOTICES' OR scope = 'NOTICES:' || subject_type || ':' || subject_id
    );
