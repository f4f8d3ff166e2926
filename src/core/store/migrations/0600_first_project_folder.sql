-- From now on the library stores where it lies. Until then only its projects tell, which the program made in the
-- data folder.
INSERT INTO settings (key, value, updated_at)
SELECT 'core.first_project_folder', json_quote(root_dir), strftime('%Y-%m-%dT%H:%M:%fZ')
FROM projects
WHERE root_dir LIKE '%/proyectos/%'
ORDER BY
    id IN (
        SELECT iif(json_valid(value), value ->> '$', '') FROM settings WHERE key = 'core.default_project_id'
    ) DESC,
    created_at, id
LIMIT 1;
