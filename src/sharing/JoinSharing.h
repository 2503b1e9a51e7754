#pragma once

// Registers the picker, and the log-in through other networks. For the start of the program, and for tests.
void joinSharing();
