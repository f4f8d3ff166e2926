-- Between two points of a track, data moves evenly. Earlier versions kept the
-- places in which it was read, and between two of them it may be anywhere: there
-- it takes up both.
INSERT INTO privacy_frame_tracks
WITH steps AS (
    SELECT *,
        LEAD(at_ns) OVER later AS next_ns,
        LEAD(x) OVER later AS next_x,
        LEAD(y) OVER later AS next_y,
        LEAD(w) OVER later AS next_w,
        LEAD(h) OVER later AS next_h
    FROM privacy_frame_tracks
    WINDOW later AS (PARTITION BY finding_id ORDER BY at_ns)
),
ways AS (
    SELECT finding_id, at_ns, next_ns,
        min(x, next_x) AS x,
        min(y, next_y) AS y,
        max(x + w, next_x + next_w) - min(x, next_x) AS w,
        max(y + h, next_y + next_h) - min(y, next_y) AS h
    FROM steps
    WHERE next_ns > at_ns + 2 AND (x, y, w, h) <> (next_x, next_y, next_w, next_h)
)
SELECT finding_id, at_ns + 1, x, y, w, h FROM ways
UNION ALL
SELECT finding_id, next_ns - 1, x, y, w, h FROM ways;
