#pragma once

// Registers the music circle's screens. For the start of the program, and for tests.
void joinCircleScreens();
