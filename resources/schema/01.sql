-- Songs, what they belong to, and the lists they are in.
CREATE TABLE genre(
    id integer NOT NULL PRIMARY KEY AUTOINCREMENT,
    genre text NOT NULL,
    spelling text NOT NULL);

CREATE TABLE folder(
    id integer NOT NULL PRIMARY KEY AUTOINCREMENT,
    folder text NOT NULL);

CREATE TABLE artist(
    id integer NOT NULL PRIMARY KEY AUTOINCREMENT,
    artist text NOT NULL,
    spelling text NOT NULL);

CREATE TABLE album(
    id integer NOT NULL PRIMARY KEY AUTOINCREMENT,
    album text NOT NULL,
    spelling text NOT NULL,
    artist_id integer NOT NULL,
    FOREIGN KEY(artist_id) REFERENCES artist(id) ON DELETE CASCADE ON UPDATE CASCADE);

CREATE TABLE songinfo(
    id integer NOT NULL PRIMARY KEY AUTOINCREMENT,
    title text NOT NULL,
    artist_id integer NOT NULL,
    album_id integer NOT NULL,
    url text NOT NULL,
    persistent_id integer(8,0) NOT NULL DEFAULT 0,
    duration integer NOT NULL,
    spelling text NOT NULL,
    genre_id integer NOT NULL,
    year integer NOT NULL DEFAULT 0,
    track integer NOT NULL DEFAULT 0,
    bitrate integer NOT NULL DEFAULT 0,
    channels integer NOT NULL DEFAULT 2,
    sample_rate integer NOT NULL DEFAULT 0,
    rating integer NOT NULL DEFAULT 0,
    comment text,
    type integer NOT NULL,
    size integer NOT NULL DEFAULT 0,
    mimetype text NOT NULL,
    playcount integer NOT NULL DEFAULT 0,
    time_lastplay integer NOT NULL DEFAULT 0,
    time_added integer NOT NULL DEFAULT 0,
    time_modified integer NOT NULL DEFAULT 0,
    songvalid integer NOT NULL DEFAULT 1,
    identifier char(32) NOT NULL,
    folderid integer NOT NULL DEFAULT 0,
    CONSTRAINT chk_duration CHECK(duration >= 0),
    CONSTRAINT fk_songinfo_artist_id FOREIGN KEY(artist_id) REFERENCES artist(id)
        ON DELETE CASCADE ON UPDATE CASCADE,
    CONSTRAINT fk_songinfo_album_id FOREIGN KEY(album_id) REFERENCES album(id)
        ON DELETE CASCADE ON UPDATE CASCADE,
    CONSTRAINT fk_songinfo_folderid FOREIGN KEY(folderid) REFERENCES folder(id)
        ON DELETE CASCADE ON UPDATE CASCADE,
    CONSTRAINT fk_songinfo_genre_id FOREIGN KEY(genre_id) REFERENCES genre(id)
        ON DELETE CASCADE ON UPDATE CASCADE);

CREATE TABLE listname(
    id integer NOT NULL PRIMARY KEY AUTOINCREMENT,
    list text NOT NULL UNIQUE,
    orderno integer NOT NULL DEFAULT 0);

CREATE TABLE songinlist(
    id integer NOT NULL PRIMARY KEY AUTOINCREMENT,
    songid integer NOT NULL,
    listid integer NOT NULL,
    CONSTRAINT fk_songinlist_songid FOREIGN KEY(songid) REFERENCES songinfo(id),
    CONSTRAINT fk_songinlisty_listid FOREIGN KEY(listid) REFERENCES listname(id));

-- The system's own lists; the favourites alone hold songs.
INSERT INTO listname(id, list, orderno) VALUES
    (-666, 'ListTypeAllSong', -666),
    (-667, 'ListTypeAllArtist', -667),
    (-668, 'ListTypeAllAlbum', -668),
    (-669, 'ListTypeAllGenre', -669),
    (-670, 'ListTypeAllFolder', -670),
    (-671, 'ListTypeRecentAdd', -671),
    (-672, 'ListTypeRecentPlay', -672),
    (1, 'ListTypeFavorite', -75);

-- What songs without a genre, folder, artist or album belong to.
INSERT INTO genre(id, genre, spelling) VALUES(0, '', '');
INSERT INTO folder(id, folder) VALUES(0, '(none)');
INSERT INTO artist(id, artist, spelling) VALUES(0, '', '');
INSERT INTO album(id, album, spelling, artist_id) VALUES(0, '', '', 0);

CREATE INDEX idx_songinfo_artist_id ON songinfo(artist_id);
CREATE INDEX idx_songinfo_album_id ON songinfo(album_id);
CREATE INDEX idx_songinfo_spelling ON songinfo(spelling);
CREATE INDEX idx_songinfo_genre_id ON songinfo(genre_id);
CREATE INDEX idx_songinfo_url ON songinfo(url);
CREATE INDEX idx_songinfo_identifier ON songinfo(identifier);
CREATE INDEX idx_songinfo_folderid ON songinfo(folderid);
CREATE UNIQUE INDEX idx_songinlist_listid_songid ON songinlist(listid ASC, songid ASC);
CREATE UNIQUE INDEX idx_genre_spelling ON genre(spelling);
CREATE UNIQUE INDEX idx_folder_folder ON folder(folder);
CREATE UNIQUE INDEX idx_artist_spelling ON artist(spelling);
CREATE UNIQUE INDEX idx_album_spelling_artist_id ON album(spelling, artist_id);

-- A new list goes to the end.
CREATE TRIGGER tr_listname_insert AFTER INSERT ON listname FOR EACH ROW WHEN new.orderno = 0 BEGIN
    UPDATE listname SET orderno = (SELECT max(orderno) FROM listname) + 10 WHERE id = new.id;
END;
