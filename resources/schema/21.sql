-- What the online service offers for a song, and when it joined a list.
ALTER TABLE songinfo ADD COLUMN vip integer NOT NULL DEFAULT 0;
ALTER TABLE songinfo ADD COLUMN realBitrate integer NOT NULL DEFAULT 0;
ALTER TABLE songinfo ADD COLUMN downloadURLList text;
ALTER TABLE songinfo ADD COLUMN MVURLList text;
ALTER TABLE songinfo ADD COLUMN auditionURLList text;

DROP VIEW IF EXISTS v_songinfo;
CREATE VIEW v_songinfo AS
    SELECT songinfo.id, songinfo.type, songinfo.title, songinfo.artist_id, artist.artist,
        songinfo.album_id, album.album, songinfo.persistent_id,
        CASE songinfo.folderid WHEN 0 THEN songinfo.url ELSE folder.folder || '/' || songinfo.url END AS url,
        songinfo.duration, songinfo.folderid, songinfo.time_added, songinfo.time_lastplay, songinfo.genre_id,
        songinfo.track, songinfo.bitrate,
        songinfo.spelling AS title_spell, artist.spelling AS artist_spell, album.spelling AS album_spell,
        songinfo.beginpos, songinfo.size, songinfo.embedpic, folder.appid, appidentifier.bundleid,
        songinfo.urlspell, songinfo.rating, songinfo.realBitrate, songinfo.MVURLList,
        songinfo.downloadURLList AS DownloadURLList, songinfo.auditionURLList AS AuditionURLList
    FROM songinfo
        JOIN artist ON songinfo.artist_id = artist.id
        JOIN album ON songinfo.album_id = album.id
        JOIN folder ON songinfo.folderid = folder.id
        JOIN appidentifier ON folder.appid = appidentifier.id;

ALTER TABLE listname ADD COLUMN picURL text;
ALTER TABLE listname ADD COLUMN description text;
ALTER TABLE listname ADD COLUMN listType integer NOT NULL DEFAULT 0;
ALTER TABLE listname ADD COLUMN creationTime integer NOT NULL DEFAULT 0;
ALTER TABLE listname ADD COLUMN modifierTime integer NOT NULL DEFAULT 0;

DROP VIEW IF EXISTS v_all_custom_list;
CREATE VIEW v_all_custom_list AS
    SELECT id, list, (SELECT count(*) FROM songinlist WHERE listid = listname.id) AS amount, orderno,
        persistent_id, user_id, picURL, description
    FROM listname WHERE id > 0;

ALTER TABLE songinlist ADD COLUMN insertedTime integer NOT NULL DEFAULT 0;
ALTER TABLE songinlist ADD COLUMN orderNumber integer NOT NULL DEFAULT 0;

-- Songs that are only online make no artist of the library.
ALTER TABLE artist ADD COLUMN persistent_id integer NOT NULL DEFAULT 0;
DROP VIEW IF EXISTS v_artist_info;
CREATE VIEW v_artist_info AS
    SELECT artist.id, artist.artist, artist.spelling, artist.persistent_id, count(*) AS amount
    FROM artist JOIN songinfo ON songinfo.artist_id = artist.id
    WHERE artist.id > 0 AND songinfo.type <> 2 GROUP BY artist.id;

DROP VIEW IF EXISTS v_all_listfolder;
CREATE VIEW v_all_listfolder AS
    SELECT -100 AS id, 'ListTypeAllSong' AS list, (SELECT count(*) FROM songinfo) AS amount, -100 AS orderno,
        0 AS persistent_id, 0 AS listtype
    UNION ALL SELECT -90, 'ListTypeAllArtist', (SELECT count(*) FROM v_artist_info), -90, 0, 0
    UNION ALL SELECT -80, 'ListTypeAllAlbum', (SELECT count(*) FROM v_album_info), -80, 0, 0
    UNION ALL SELECT 1999999, 'ListTypeWebMusic',
        (SELECT count(*) FROM songinfo WHERE folderid = 1999999 AND persistent_id <> 0), -65, 0, 0
    UNION ALL SELECT 2100000, 'ListTypeDocumentsFolder',
        (SELECT count(*) FROM songinfo WHERE folderid = 2100000), -60, 0, 0
    UNION ALL SELECT -664, 'ListTypeUserCreatedFolder', (SELECT count(*) FROM v_folder_info) - 3, -55, 0, 0
    UNION ALL SELECT id, list, amount, orderno, persistent_id, CASE id WHEN 1 THEN 0 ELSE 2 END
        FROM v_all_custom_list
    ORDER BY listtype, orderno, list;
