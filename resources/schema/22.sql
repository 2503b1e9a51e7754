-- Older versions misread many names, lengths and cue sheets. All files are read once more.
UPDATE songinfo SET time_modified = min(0, -time_modified) WHERE type = 1;
