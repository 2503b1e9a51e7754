-- Folders sort by name; songs know their size.
ALTER TABLE folder ADD COLUMN spelling text NOT NULL DEFAULT '(none)';

DROP VIEW IF EXISTS v_folder_info;
CREATE VIEW v_folder_info AS
    SELECT folder.id, folder.folder, count(*) AS amount, folder.spelling
    FROM folder JOIN songinfo ON songinfo.folderid = folder.id
    WHERE folder.id > 0 GROUP BY folder.id;

DROP VIEW IF EXISTS v_songinfo;
CREATE VIEW v_songinfo AS
    SELECT songinfo.id, songinfo.type, songinfo.title, songinfo.artist_id, artist.artist,
        songinfo.album_id, album.album, songinfo.persistent_id, songinfo.url, songinfo.duration,
        songinfo.folderid, songinfo.time_added, songinfo.time_lastplay, songinfo.genre_id, songinfo.track,
        songinfo.spelling AS title_spell, artist.spelling AS artist_spell, album.spelling AS album_spell,
        songinfo.beginpos, songinfo.size
    FROM songinfo
        JOIN artist ON songinfo.artist_id = artist.id
        JOIN album ON songinfo.album_id = album.id;
