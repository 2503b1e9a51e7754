-- Pictures in files; several tracks may share one file.
ALTER TABLE songinfo ADD COLUMN embedpic integer NOT NULL DEFAULT 0;
DROP INDEX IF EXISTS idx_songinfo_url;
CREATE INDEX idx_songinfo_url_track ON songinfo(url, track);

DROP VIEW IF EXISTS v_songinfo;
CREATE VIEW v_songinfo AS
    SELECT songinfo.id, songinfo.type, songinfo.title, songinfo.artist_id, artist.artist,
        songinfo.album_id, album.album, songinfo.persistent_id, songinfo.url, songinfo.duration,
        songinfo.folderid, songinfo.time_added, songinfo.time_lastplay, songinfo.genre_id, songinfo.track,
        songinfo.spelling AS title_spell, artist.spelling AS artist_spell, album.spelling AS album_spell,
        songinfo.beginpos, songinfo.size, songinfo.embedpic
    FROM songinfo
        JOIN artist ON songinfo.artist_id = artist.id
        JOIN album ON songinfo.album_id = album.id;
