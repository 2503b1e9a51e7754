-- Folders leave the lists again; songs sort by the name of their file.
ALTER TABLE songinfo ADD COLUMN urlspell text;
CREATE INDEX idx_songinfo_urlspell ON songinfo(urlspell);
DROP VIEW IF EXISTS v_all_listfolder_jb;

DROP VIEW IF EXISTS v_all_listfolder;
CREATE VIEW v_all_listfolder AS
    SELECT -100 AS id, 'ListTypeAllSong' AS list, (SELECT count(*) FROM songinfo) AS amount, -100 AS orderno,
        0 AS persistent_id, 0 AS listtype
    UNION ALL SELECT -90, 'ListTypeAllArtist', (SELECT count(*) FROM v_artist_info), -90, 0, 0
    UNION ALL SELECT -80, 'ListTypeAllAlbum', (SELECT count(*) FROM v_album_info), -80, 0, 0
    UNION ALL SELECT 1999999, 'ListTypeWebMusic', (SELECT count(*) FROM songinfo WHERE folderid = 1999999),
        -65, 0, 0
    UNION ALL SELECT -60, 'ListTypeDocumentsFolder',
        (SELECT count(*) FROM songinfo WHERE folderid >= 2000000), -60, 0, 0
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
        songinfo.beginpos, songinfo.size, songinfo.embedpic, folder.appid, appidentifier.bundleid,
        songinfo.urlspell
    FROM songinfo
        JOIN artist ON songinfo.artist_id = artist.id
        JOIN album ON songinfo.album_id = album.id
        JOIN folder ON songinfo.folderid = folder.id
        JOIN appidentifier ON folder.appid = appidentifier.id;
