-- Sound effects of single songs. A negative song_id is an online song's, which may not be in the library.
CREATE TABLE song_eq(
    song_id integer NOT NULL,
    eq_value text NOT NULL);

CREATE VIEW v_song_info_eq AS
    SELECT song_eq.song_id, song_eq.eq_value, v_songinfo.title, v_songinfo.artist
    FROM song_eq LEFT JOIN v_songinfo
        ON -song_eq.song_id = v_songinfo.persistent_id OR song_eq.song_id = v_songinfo.id;
