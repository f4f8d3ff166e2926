-- What is deleted takes its findings along, and names them by its id alone.
CREATE INDEX idx_privacy_findings_of ON privacy_findings (subject_id);
