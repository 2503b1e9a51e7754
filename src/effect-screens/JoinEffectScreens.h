#pragma once

// Registers the screen of the sound effects. For the start of the program, and for tests.
void joinEffectScreens();
