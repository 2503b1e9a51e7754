#pragma once

// Tells the user that the disk doesn't take what he has just changed: it won't last. Any thread.
void tellOfUnsavedChange();
