-- Tracks inside a file; albums and lists that mirror those of the device's media library.
ALTER TABLE songinfo ADD COLUMN beginpos integer NOT NULL DEFAULT 0;
ALTER TABLE album ADD COLUMN persistent_id integer(8,0) NOT NULL DEFAULT 0;
ALTER TABLE listname ADD COLUMN persistent_id integer(8,0) NOT NULL DEFAULT 0;
CREATE INDEX idx_songinfo_persistent_id ON songinfo(persistent_id);

CREATE TABLE syslistidentifier(
    listname text NOT NULL PRIMARY KEY,
    identifier integer(8,0) NOT NULL);

DROP VIEW IF EXISTS v_songinfo;
CREATE VIEW v_songinfo AS
    SELECT songinfo.id, songinfo.type, songinfo.title, songinfo.artist_id, artist.artist,
        songinfo.album_id, album.album, songinfo.persistent_id, songinfo.url, songinfo.duration,
        songinfo.folderid, songinfo.time_added, songinfo.time_lastplay, songinfo.genre_id, songinfo.track,
        songinfo.spelling AS title_spell, artist.spelling AS artist_spell, album.spelling AS album_spell,
        songinfo.beginpos
    FROM songinfo
        JOIN artist ON songinfo.artist_id = artist.id
        JOIN album ON songinfo.album_id = album.id;

DROP VIEW IF EXISTS v_all_custom_list;
CREATE VIEW v_all_custom_list AS
    SELECT id, list, (SELECT count(*) FROM songinlist WHERE listid = listname.id) AS amount, orderno,
        persistent_id
    FROM listname WHERE id > 0;

DROP VIEW IF EXISTS v_all_list;
CREATE VIEW v_all_list AS
    SELECT -100 AS id, 'ListTypeAllSong' AS list, (SELECT count(*) FROM songinfo) AS amount, -100 AS orderno,
        0 AS persistent_id
    UNION ALL SELECT -90, 'ListTypeAllArtist', (SELECT count(*) FROM v_artist_info), -90, 0
    UNION ALL SELECT -80, 'ListTypeAllAlbum', (SELECT count(*) FROM v_album_info), -80, 0
    UNION ALL SELECT -70, 'ListTypeAllGenre', (SELECT count(*) FROM v_genre_info), -70, 0
    UNION ALL SELECT -60, 'ListTypeAllFolder', (SELECT count(*) FROM v_folder_info), -60, 0
    UNION ALL SELECT -50, 'ListTypeRecentAdd', (SELECT count(*) FROM v_time_recent_added), -50, 0
    UNION ALL SELECT -40, 'ListTypeRecentPlay', (SELECT count(*) FROM v_time_recent_play), -40, 0
    UNION ALL SELECT id, list, amount, orderno, persistent_id FROM v_all_custom_list
    ORDER BY orderno;

DROP VIEW IF EXISTS v_album_info;
CREATE VIEW v_album_info AS
    SELECT album.id, album.album, album.spelling AS album_spell, count(*) AS amount,
        artist.artist, artist.spelling AS artist_spell, album.persistent_id
    FROM album JOIN artist ON album.artist_id = artist.id JOIN songinfo ON songinfo.album_id = album.id
    WHERE album.id > 0 GROUP BY album.id;
