-- Lists of songs show the bit rate.
DROP VIEW IF EXISTS v_songinfo;
CREATE VIEW v_songinfo AS
    SELECT songinfo.id, songinfo.type, songinfo.title, songinfo.artist_id, artist.artist,
        songinfo.album_id, album.album, songinfo.persistent_id,
        CASE songinfo.folderid WHEN 0 THEN songinfo.url ELSE folder.folder || '/' || songinfo.url END AS url,
        songinfo.duration, songinfo.folderid, songinfo.time_added, songinfo.time_lastplay, songinfo.genre_id,
        songinfo.track, songinfo.bitrate,
        songinfo.spelling AS title_spell, artist.spelling AS artist_spell, album.spelling AS album_spell,
        songinfo.beginpos, songinfo.size, songinfo.embedpic, folder.appid, appidentifier.bundleid,
        songinfo.urlspell
    FROM songinfo
        JOIN artist ON songinfo.artist_id = artist.id
        JOIN album ON songinfo.album_id = album.id
        JOIN folder ON songinfo.folderid = folder.id
        JOIN appidentifier ON folder.appid = appidentifier.id;
