-- Lists that belong to an account.
ALTER TABLE listname ADD COLUMN user_id integer NOT NULL DEFAULT 0;

DROP VIEW IF EXISTS v_all_custom_list;
CREATE VIEW v_all_custom_list AS
    SELECT id, list, (SELECT count(*) FROM songinlist WHERE listid = listname.id) AS amount, orderno,
        persistent_id, user_id
    FROM listname WHERE id > 0;
