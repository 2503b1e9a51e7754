#pragma once

// At the start, on the main thread: the player finds offline copies, and finished downloads join the library.
void joinDownloads();
