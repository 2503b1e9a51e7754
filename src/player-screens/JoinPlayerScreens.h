#pragma once

// Registers the now-playing screen, the bars, the queue and the sleep screen, and shows the lyric outside the
// window. For the start of the program, and for tests.
void joinPlayerScreens();
