-- Downloads have a folder and a list of their own.
DELETE FROM folder WHERE folder = '/';
ALTER TABLE appidentifier ADD COLUMN persistentidDate integer(8,0) NOT NULL DEFAULT 0;
INSERT INTO folder(id, folder, spelling, appid) VALUES(1999999, '/Documents/Download', 'WEBMUSIC', 1);
INSERT INTO listname(id, list, orderno) VALUES(-665, 'ListTypeWebMusic', -665);

DROP VIEW IF EXISTS v_all_listfolder;
CREATE VIEW v_all_listfolder AS
    SELECT -100 AS id, 'ListTypeAllSong' AS list, (SELECT count(*) FROM songinfo) AS amount, -100 AS orderno,
        0 AS persistent_id, 0 AS listtype
    UNION ALL SELECT -90, 'ListTypeAllArtist', (SELECT count(*) FROM v_artist_info), -90, 0, 0
    UNION ALL SELECT -80, 'ListTypeAllAlbum', (SELECT count(*) FROM v_album_info), -80, 0, 0
    UNION ALL SELECT -70, 'ListTypeAllGenre', (SELECT count(*) FROM v_genre_info), -70, 0, 0
    UNION ALL SELECT 1999999, 'ListTypeWebMusic', (SELECT count(*) FROM songinfo WHERE folderid = 1999999),
        -65, 0, 0
    UNION ALL SELECT ifnull((SELECT id FROM v_folder_info WHERE folder = '/Documents'), 0),
        'ListTypeDocumentsFolder', ifnull((SELECT amount FROM v_folder_info WHERE folder = '/Documents'), 0),
        -60, 0, 0
    UNION ALL SELECT -50, 'ListTypeRecentAdd', (SELECT count(*) FROM v_time_recent_added), -50, 0, 0
    UNION ALL SELECT -40, 'ListTypeRecentPlay', (SELECT count(*) FROM v_time_recent_play), -40, 0, 0
    UNION ALL SELECT id, folder, amount, 666, 0, 1 FROM v_folder_info
        WHERE folder <> '/Documents' AND id >= 2000000
    UNION ALL SELECT id, list, amount, orderno, persistent_id, CASE id WHEN 1 THEN 0 ELSE 2 END
        FROM v_all_custom_list
    ORDER BY listtype, orderno, list;

DROP VIEW IF EXISTS v_all_listfolder_jb;
CREATE VIEW v_all_listfolder_jb AS
    SELECT -100 AS id, 'ListTypeAllSong' AS list, (SELECT count(*) FROM songinfo) AS amount, -100 AS orderno,
        0 AS persistent_id, 0 AS listtype
    UNION ALL SELECT -90, 'ListTypeAllArtist', (SELECT count(*) FROM v_artist_info), -90, 0, 0
    UNION ALL SELECT -80, 'ListTypeAllAlbum', (SELECT count(*) FROM v_album_info), -80, 0, 0
    UNION ALL SELECT -70, 'ListTypeAllGenre', (SELECT count(*) FROM v_genre_info), -70, 0, 0
    UNION ALL SELECT 1999999, 'ListTypeWebMusic', (SELECT count(*) FROM songinfo WHERE folderid = 1999999),
        -65, 0, 0
    UNION ALL SELECT ifnull((SELECT id FROM v_folder_info WHERE folder = '/var/mobile/Media/Orvan'), 0),
        'ListTypeDocumentsFolder',
        ifnull((SELECT amount FROM v_folder_info WHERE folder = '/var/mobile/Media/Orvan'), 0), -60, 0, 0
    UNION ALL SELECT -50, 'ListTypeRecentAdd', (SELECT count(*) FROM v_time_recent_added), -50, 0, 0
    UNION ALL SELECT -40, 'ListTypeRecentPlay', (SELECT count(*) FROM v_time_recent_play), -40, 0, 0
    UNION ALL SELECT id, folder, amount, 666, 0, 1 FROM v_folder_info
        WHERE folder <> '/var/mobile/Media/Orvan' AND appid = 0 AND id >= 2000000
    UNION ALL SELECT id, list, amount, orderno, persistent_id, CASE id WHEN 1 THEN 0 ELSE 2 END
        FROM v_all_custom_list
    ORDER BY listtype, orderno, list;
