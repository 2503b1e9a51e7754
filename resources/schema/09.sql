-- Albums stand for themselves: the songs of one may have many artists.
DROP VIEW IF EXISTS v_album_info;
CREATE VIEW v_album_info AS
    SELECT album.id, album.album, album.spelling AS album_spell, count(*) AS amount, album.persistent_id
    FROM album JOIN songinfo ON songinfo.album_id = album.id
    WHERE album.id > 0 GROUP BY album.id;
