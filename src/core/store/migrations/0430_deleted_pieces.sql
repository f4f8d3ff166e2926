-- As with projects, deletion is logical: nothing of the piece goes until it is deleted for good.
ALTER TABLE content_pieces ADD COLUMN deleted_at TEXT;

CREATE INDEX idx_pieces_deleted ON content_pieces (deleted_at) WHERE deleted_at IS NOT NULL;
CREATE INDEX idx_pieces_script ON content_pieces (script_id);
CREATE INDEX idx_projects_deleted ON projects (deleted_at) WHERE deleted_at IS NOT NULL;
