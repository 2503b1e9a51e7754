#pragma once

// Registers the account's screens. For the start of the program, and for tests.
void joinAccountScreens();
