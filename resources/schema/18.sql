-- Downloads are the user's files: their folder is below the Documents folder wherever it was before. A row
-- that the user's own folder of that name had is merged with it.
UPDATE songinfo SET folderid = 1999999
    WHERE folderid IN (SELECT id FROM folder WHERE folder = '/Documents/Download');
DELETE FROM folder WHERE folder = '/Documents/Download' AND id <> 1999999;
UPDATE folder SET folder = '/Documents/Download' WHERE id = 1999999;
