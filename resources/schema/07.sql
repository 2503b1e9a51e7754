-- Songs keep their file's name alone, their folder has the path. Folder ids get a range of their own: the
-- row that comes and goes raises the counter of new ones.
INSERT INTO folder(id, folder) VALUES(2100000, '(counter)');
DELETE FROM folder WHERE id = 2100000;
UPDATE folder SET id = id + 2000000 WHERE id > 0;
UPDATE songinfo SET folderid = folderid + 2000000 WHERE folderid > 0;
UPDATE songinfo SET url = afterLastCharStr(url, '/') WHERE folderid > 0;

CREATE TRIGGER tri_folder_delete AFTER DELETE ON folder FOR EACH ROW BEGIN
    DELETE FROM songinfo WHERE folderid = old.id;
END;

DROP VIEW IF EXISTS v_songinfo;
CREATE VIEW v_songinfo AS
    SELECT songinfo.id, songinfo.type, songinfo.title, songinfo.artist_id, artist.artist,
        songinfo.album_id, album.album, songinfo.persistent_id,
        CASE songinfo.folderid WHEN 0 THEN songinfo.url ELSE folder.folder || '/' || songinfo.url END AS url,
        songinfo.duration, songinfo.folderid, songinfo.time_added, songinfo.time_lastplay, songinfo.genre_id,
        songinfo.track,
        songinfo.spelling AS title_spell, artist.spelling AS artist_spell, album.spelling AS album_spell,
        songinfo.beginpos, songinfo.size, songinfo.embedpic
    FROM songinfo
        JOIN artist ON songinfo.artist_id = artist.id
        JOIN album ON songinfo.album_id = album.id
        JOIN folder ON songinfo.folderid = folder.id;
