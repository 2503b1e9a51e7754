-- Folders belong to an application: 1 is this one, 0 stands for folders given by their whole path.
CREATE TABLE appidentifier(
    id integer NOT NULL PRIMARY KEY AUTOINCREMENT,
    bundleid text NOT NULL,
    appuuid text NOT NULL,
    persistentid integer(8,0) NOT NULL DEFAULT 0);
INSERT INTO appidentifier(id, bundleid, appuuid) VALUES(0, '(none)', '(none)');
INSERT INTO appidentifier(id, bundleid, appuuid) VALUES(1, 'com.orvan.player', 'unknow');

ALTER TABLE folder ADD COLUMN appid integer NOT NULL DEFAULT 0;
UPDATE folder SET appid = 1 WHERE id > 0;
DROP INDEX IF EXISTS idx_folder_folder;

DROP VIEW IF EXISTS v_folder_info;
CREATE VIEW v_folder_info AS
    SELECT folder.id, folder.folder, (SELECT count(*) FROM songinfo WHERE folderid = folder.id) AS amount,
        folder.spelling, folder.appid, appidentifier.bundleid, appidentifier.persistentid,
        appidentifier.appuuid
    FROM folder LEFT JOIN appidentifier ON folder.appid = appidentifier.id
    WHERE folder.id > 0 ORDER BY folder.folder;

CREATE VIEW v_all_listfolder_jb AS
    SELECT -100 AS id, 'ListTypeAllSong' AS list, (SELECT count(*) FROM songinfo) AS amount, -100 AS orderno,
        0 AS persistent_id, 0 AS listtype
    UNION ALL SELECT -90, 'ListTypeAllArtist', (SELECT count(*) FROM v_artist_info), -90, 0, 0
    UNION ALL SELECT -80, 'ListTypeAllAlbum', (SELECT count(*) FROM v_album_info), -80, 0, 0
    UNION ALL SELECT -70, 'ListTypeAllGenre', (SELECT count(*) FROM v_genre_info), -70, 0, 0
    UNION ALL SELECT ifnull((SELECT id FROM v_folder_info WHERE folder = '/var/mobile/Media/Orvan'), 0),
        'ListTypeDocumentsFolder',
        ifnull((SELECT amount FROM v_folder_info WHERE folder = '/var/mobile/Media/Orvan'), 0), -60, 0, 0
    UNION ALL SELECT -50, 'ListTypeRecentAdd', (SELECT count(*) FROM v_time_recent_added), -50, 0, 0
    UNION ALL SELECT -40, 'ListTypeRecentPlay', (SELECT count(*) FROM v_time_recent_play), -40, 0, 0
    UNION ALL SELECT id, folder, amount, 666, 0, 1 FROM v_folder_info
        WHERE folder <> '/var/mobile/Media/Orvan' AND appid = 0
    UNION ALL SELECT id, list, amount, orderno, persistent_id, CASE id WHEN 1 THEN 0 ELSE 2 END
        FROM v_all_custom_list
    ORDER BY listtype, orderno, list;

DROP VIEW IF EXISTS v_songinfo;
CREATE VIEW v_songinfo AS
    SELECT songinfo.id, songinfo.type, songinfo.title, songinfo.artist_id, artist.artist,
        songinfo.album_id, album.album, songinfo.persistent_id,
        CASE songinfo.folderid WHEN 0 THEN songinfo.url ELSE folder.folder || '/' || songinfo.url END AS url,
        songinfo.duration, songinfo.folderid, songinfo.time_added, songinfo.time_lastplay, songinfo.genre_id,
        songinfo.track,
        songinfo.spelling AS title_spell, artist.spelling AS artist_spell, album.spelling AS album_spell,
        songinfo.beginpos, songinfo.size, songinfo.embedpic, folder.appid, appidentifier.bundleid
    FROM songinfo
        JOIN artist ON songinfo.artist_id = artist.id
        JOIN album ON songinfo.album_id = album.id
        JOIN folder ON songinfo.folderid = folder.id
        JOIN appidentifier ON folder.appid = appidentifier.id;
