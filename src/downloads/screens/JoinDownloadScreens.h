#pragma once

// Registers the download screen and the alert about metered networks.
// For the start of the program, and for tests.
void joinDownloadScreens();
