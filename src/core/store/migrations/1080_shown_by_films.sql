-- What each exported film shows of patients, which the search of the next film doesn't change. Of earlier searches it
-- is known only while their findings are there.
ALTER TABLE privacy_export_scans ADD COLUMN shown TEXT;

UPDATE privacy_export_scans SET shown = (
    SELECT json_group_array(json_object(
        'fingerprint', fingerprint, 'category', data ->> 'category', 'severity', data ->> 'severity',
        'range', json_extract(data, '$.location.range')
    )) FROM privacy_finding_meta JOIN privacy_findings ON privacy_findings.id = finding_id
    WHERE scan_id = privacy_export_scans.id
)
WHERE state IN ('DONE', 'SUPERSEDED') AND findings = (
    SELECT count(*) FROM privacy_finding_meta WHERE scan_id = privacy_export_scans.id
);
