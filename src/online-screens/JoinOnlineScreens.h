#pragma once

// Registers the screens and menus of online music. For the start of the program, and for tests.
void joinOnlineScreens();
