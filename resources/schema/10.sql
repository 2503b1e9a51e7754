-- Artists and albums get id ranges of their own, as folders have.
INSERT INTO artist(id, artist, spelling) VALUES(4100000, '(counter)', '(counter)');
DELETE FROM artist WHERE id = 4100000;
UPDATE artist SET id = id + 4000000 WHERE id > 0;
UPDATE songinfo SET artist_id = artist_id + 4000000 WHERE artist_id > 0;

INSERT INTO album(id, album, spelling, artist_id) VALUES(6100000, '(counter)', '(counter)', 0);
DELETE FROM album WHERE id = 6100000;
UPDATE album SET id = id + 6000000 WHERE id > 0;
UPDATE songinfo SET album_id = album_id + 6000000 WHERE album_id > 0;
UPDATE album SET artist_id = artist_id + 4000000 WHERE artist_id > 0 AND artist_id < 4000000;

DELETE FROM album WHERE id > 0 AND id NOT IN (SELECT album_id FROM songinfo);
