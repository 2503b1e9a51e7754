-- Formats told several singers apart in their own ways, and songs lasted whole seconds. All files are read
-- once more.
UPDATE songinfo SET time_modified = -abs(time_modified) WHERE type = 1;
