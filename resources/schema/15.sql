-- The picture that the user wants to see for a song.
CREATE TABLE songpic(
    id integer NOT NULL PRIMARY KEY,
    display integer NOT NULL DEFAULT 1,
    displayembed integer NOT NULL DEFAULT 0,
    artist text,
    picid text);

DROP TRIGGER IF EXISTS tr_songinfo_delete;
CREATE TRIGGER tr_songinfo_delete AFTER DELETE ON songinfo FOR EACH ROW BEGIN
    DELETE FROM songinlist WHERE songid = old.id;
    DELETE FROM songpic WHERE id = old.id;
END;
