-- Views for the lists and what is in them.
CREATE VIEW v_artist_info AS
    SELECT artist.*, count(*) AS amount
    FROM artist JOIN songinfo ON songinfo.artist_id = artist.id
    WHERE artist.id > 0 GROUP BY artist.id;

CREATE VIEW v_album_info AS
    SELECT album.id, album.album, album.spelling AS album_spell, count(*) AS amount,
        artist.artist, artist.spelling AS artist_spell
    FROM album JOIN artist ON album.artist_id = artist.id JOIN songinfo ON songinfo.album_id = album.id
    WHERE album.id > 0 GROUP BY album.id;

CREATE VIEW v_genre_info AS
    SELECT genre.*, count(*) AS amount
    FROM genre JOIN songinfo ON songinfo.genre_id = genre.id
    WHERE genre.id > 0 GROUP BY genre.id;

CREATE VIEW v_folder_info AS
    SELECT folder.id, folder.folder, count(*) AS amount
    FROM folder JOIN songinfo ON songinfo.folderid = folder.id
    WHERE folder.id > 0 GROUP BY folder.id;

CREATE VIEW v_time_recent_added AS
    SELECT id, title, spelling FROM songinfo ORDER BY time_added DESC;

CREATE VIEW v_time_recent_play AS
    SELECT id, title, spelling FROM songinfo ORDER BY time_lastplay DESC;

CREATE VIEW v_all_custom_list AS
    SELECT id, list, (SELECT count(*) FROM songinlist WHERE listid = listname.id) AS amount, orderno
    FROM listname WHERE id > 0;

CREATE VIEW v_all_list AS
    SELECT -100 AS id, 'ListTypeAllSong' AS list, (SELECT count(*) FROM songinfo) AS amount, -100 AS orderno
    UNION ALL SELECT -90, 'ListTypeAllArtist', (SELECT count(*) FROM v_artist_info), -90
    UNION ALL SELECT -80, 'ListTypeAllAlbum', (SELECT count(*) FROM v_album_info), -80
    UNION ALL SELECT -70, 'ListTypeAllGenre', (SELECT count(*) FROM v_genre_info), -70
    UNION ALL SELECT -60, 'ListTypeAllFolder', (SELECT count(*) FROM v_folder_info), -60
    UNION ALL SELECT -50, 'ListTypeRecentAdd', (SELECT count(*) FROM v_time_recent_added), -50
    UNION ALL SELECT -40, 'ListTypeRecentPlay', (SELECT count(*) FROM v_time_recent_play), -40
    UNION ALL SELECT id, list, amount, orderno FROM v_all_custom_list
    ORDER BY orderno;

CREATE VIEW v_songinfo AS
    SELECT songinfo.id, songinfo.type, songinfo.title, songinfo.artist_id, artist.artist,
        songinfo.album_id, album.album, songinfo.persistent_id, songinfo.url, songinfo.duration,
        songinfo.folderid, songinfo.time_added, songinfo.time_lastplay, songinfo.genre_id, songinfo.track,
        songinfo.spelling AS title_spell, artist.spelling AS artist_spell, album.spelling AS album_spell
    FROM songinfo
        JOIN artist ON songinfo.artist_id = artist.id
        JOIN album ON songinfo.album_id = album.id;
