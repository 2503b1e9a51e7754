-- Offline copies of online lists, and the folder of the songs cached for them.
CREATE TABLE online_list(
    id integer NOT NULL PRIMARY KEY AUTOINCREMENT,
    sub_id integer NOT NULL,
    type integer NOT NULL,
    title text NOT NULL,
    UNIQUE(sub_id, type));

CREATE TABLE song_in_ollist(
    id integer NOT NULL PRIMARY KEY AUTOINCREMENT,
    ol_song_id integer NOT NULL,
    listid integer NOT NULL,
    CONSTRAINT fk_songin_ollist_songid FOREIGN KEY(ol_song_id) REFERENCES songinfo(persistent_id)
        ON DELETE CASCADE ON UPDATE CASCADE,
    CONSTRAINT fk_songin_ollisty_listid FOREIGN KEY(listid) REFERENCES online_list(id)
        ON DELETE CASCADE ON UPDATE CASCADE);
CREATE UNIQUE INDEX idx_songinlist_ollistid_songid ON song_in_ollist(listid ASC, ol_song_id ASC);

INSERT INTO folder(id, folder, spelling, appid)
    VALUES(1999998, '/Library/ORVAN/User/WebCache', 'WEBMUSIC', 1);

DROP VIEW IF EXISTS v_all_listfolder;
CREATE VIEW v_all_listfolder AS
    SELECT -100 AS id, 'ListTypeAllSong' AS list, (SELECT count(*) FROM songinfo) AS amount, -100 AS orderno,
        0 AS persistent_id, 0 AS listtype
    UNION ALL SELECT -90, 'ListTypeAllArtist', (SELECT count(*) FROM v_artist_info), -90, 0, 0
    UNION ALL SELECT -80, 'ListTypeAllAlbum', (SELECT count(*) FROM v_album_info), -80, 0, 0
    UNION ALL SELECT 1999999, 'ListTypeWebMusic', (SELECT count(*) FROM songinfo WHERE folderid = 1999999),
        -65, 0, 0
    UNION ALL SELECT 2100000, 'ListTypeDocumentsFolder',
        (SELECT count(*) FROM songinfo WHERE folderid = 2100000), -60, 0, 0
    UNION ALL SELECT -664, 'ListTypeUserCreatedFolder', (SELECT count(*) FROM v_folder_info) - 3, -55, 0, 0
    UNION ALL SELECT id, list, amount, orderno, persistent_id, CASE id WHEN 1 THEN 0 ELSE 2 END
        FROM v_all_custom_list
    ORDER BY listtype, orderno, list;
