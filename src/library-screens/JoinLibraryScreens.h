#pragma once

// Registers the screens of the library. For the start of the program, and for tests.
void joinLibraryScreens();
