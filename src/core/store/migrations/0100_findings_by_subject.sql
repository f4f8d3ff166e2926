-- What is deleted takes its findings along, and names them by its id alone.
CREATE INDEX idx_privacy_findings_of ON privacy_findings (subject_id);

-- Until now those of a deleted script stayed.
DELETE FROM privacy_findings
WHERE subject_type = 'script' AND subject_id NOT IN (SELECT id FROM scripts);
