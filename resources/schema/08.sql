-- Other names that an artist goes by.
CREATE TABLE artist_name(
    id integer NOT NULL PRIMARY KEY AUTOINCREMENT,
    artistname text NOT NULL);

CREATE TABLE artist_alias(
    nameid integer NOT NULL,
    artistalias text NOT NULL);

CREATE INDEX idx_artist_alias_artistalias ON artist_alias(artistalias);
CREATE INDEX idx_artist_name_artistname ON artist_name(artistname);
