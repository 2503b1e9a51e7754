-- What goes takes its list entries with it; folders stand among the lists.
UPDATE listname SET list = 'ListTypeDocumentsFolder' WHERE id = -670;
ALTER TABLE folder ADD COLUMN foldervalid integer NOT NULL DEFAULT 1;

CREATE TRIGGER tr_songinfo_delete AFTER DELETE ON songinfo FOR EACH ROW BEGIN
    DELETE FROM songinlist WHERE songid = old.id;
END;
CREATE TRIGGER tr_listname_delete AFTER DELETE ON listname FOR EACH ROW BEGIN
    DELETE FROM songinlist WHERE listid = old.id;
END;

DROP VIEW IF EXISTS v_folder_info;
CREATE VIEW v_folder_info AS
    SELECT folder.id, folder.folder, (SELECT count(*) FROM songinfo WHERE folderid = folder.id) AS amount,
        folder.spelling
    FROM folder WHERE folder.id > 0 ORDER BY folder.folder;

DROP VIEW IF EXISTS v_all_list;
CREATE VIEW v_all_listfolder AS
    SELECT -100 AS id, 'ListTypeAllSong' AS list, (SELECT count(*) FROM songinfo) AS amount, -100 AS orderno,
        0 AS persistent_id, 0 AS listtype
    UNION ALL SELECT -90, 'ListTypeAllArtist', (SELECT count(*) FROM v_artist_info), -90, 0, 0
    UNION ALL SELECT -80, 'ListTypeAllAlbum', (SELECT count(*) FROM v_album_info), -80, 0, 0
    UNION ALL SELECT -70, 'ListTypeAllGenre', (SELECT count(*) FROM v_genre_info), -70, 0, 0
    UNION ALL SELECT ifnull((SELECT id FROM v_folder_info WHERE folder = '/Documents'), 0),
        'ListTypeDocumentsFolder', ifnull((SELECT amount FROM v_folder_info WHERE folder = '/Documents'), 0),
        -60, 0, 0
    UNION ALL SELECT -50, 'ListTypeRecentAdd', (SELECT count(*) FROM v_time_recent_added), -50, 0, 0
    UNION ALL SELECT -40, 'ListTypeRecentPlay', (SELECT count(*) FROM v_time_recent_play), -40, 0, 0
    UNION ALL SELECT id, folder, amount, 666, 0, 1 FROM v_folder_info WHERE folder <> '/Documents'
    UNION ALL SELECT id, list, amount, orderno, persistent_id, CASE id WHEN 1 THEN 0 ELSE 2 END
        FROM v_all_custom_list
    ORDER BY listtype, orderno, list;
