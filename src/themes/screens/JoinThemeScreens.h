#pragma once

// Registers the backgrounds screen, and lets a downloaded skin be applied with the wait shown. For the start
// of the program, and for tests.
void joinThemeScreens();
