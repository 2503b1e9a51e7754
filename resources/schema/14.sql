-- The folder of the user's own files has one id for good; the folders below it have a list.
UPDATE songinfo SET folderid = 2100000
    WHERE folderid = (SELECT min(id) FROM folder WHERE folder = '/Documents');
UPDATE folder SET id = 2100000 WHERE id = (SELECT min(id) FROM folder WHERE folder = '/Documents');
INSERT INTO folder(id, folder, spelling, appid)
    SELECT 2100000, '/Documents', 'Orvan', 1
    WHERE NOT EXISTS (SELECT * FROM folder WHERE folder = '/Documents');
INSERT INTO listname(id, list, orderno) VALUES(-664, 'ListTypeUserCreatedFolder', -664);

DROP VIEW IF EXISTS v_all_listfolder;
CREATE VIEW v_all_listfolder AS
    SELECT -100 AS id, 'ListTypeAllSong' AS list, (SELECT count(*) FROM songinfo) AS amount, -100 AS orderno,
        0 AS persistent_id, 0 AS listtype
    UNION ALL SELECT -90, 'ListTypeAllArtist', (SELECT count(*) FROM v_artist_info), -90, 0, 0
    UNION ALL SELECT -80, 'ListTypeAllAlbum', (SELECT count(*) FROM v_album_info), -80, 0, 0
    UNION ALL SELECT 1999999, 'ListTypeWebMusic', (SELECT count(*) FROM songinfo WHERE folderid = 1999999),
        -65, 0, 0
    UNION ALL SELECT 2100000, 'ListTypeDocumentsFolder',
        (SELECT count(*) FROM songinfo WHERE folderid = 2100000), -60, 0, 0
    UNION ALL SELECT -664, 'ListTypeUserCreatedFolder', (SELECT count(*) FROM v_folder_info) - 2, -55, 0, 0
    UNION ALL SELECT id, list, amount, orderno, persistent_id, CASE id WHEN 1 THEN 0 ELSE 2 END
        FROM v_all_custom_list
    ORDER BY listtype, orderno, list;
