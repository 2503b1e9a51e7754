#pragma once

// What the lower floors ask for and only the upper ones know. Once, at the start, on the main thread.

// All that playing without a window needs.
void joinServices();

enum class Idiom { Pad, Phone };

// That, and all of the screens. It opens the song database, since the downloads and the account read it.
void joinFloors(Idiom idiom);
