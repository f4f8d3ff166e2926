-- A piece is exported in several formats, and the same data may show in one and
-- not in another, or at another place of the frame. Scans and findings therefore
-- keep the format and the frame size they belong to; NULL means not known.
ALTER TABLE privacy_export_scans ADD COLUMN format TEXT;
ALTER TABLE privacy_export_scans ADD COLUMN frame_width INTEGER;
ALTER TABLE privacy_export_scans ADD COLUMN frame_height INTEGER;

ALTER TABLE privacy_finding_meta ADD COLUMN format TEXT;
ALTER TABLE privacy_finding_meta ADD COLUMN frame_width INTEGER;
ALTER TABLE privacy_finding_meta ADD COLUMN frame_height INTEGER;
