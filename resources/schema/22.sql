-- Older versions misread many names, lengths and cue sheets. All files are read once more.
UPDATE songinfo SET time_modified = 0 WHERE type = 1;
