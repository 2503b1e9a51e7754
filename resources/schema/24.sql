-- Some tags hid the names after an empty frame. Songs that lack a singer or an album are read once more.
UPDATE songinfo SET time_modified = -abs(time_modified) WHERE type = 1 AND (artist_id = 0 OR album_id = 0);
