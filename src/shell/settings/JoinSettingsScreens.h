#pragma once

// Registers the settings, about, feedback and upload screens, and lets the lyrics look for
// updates. For the start of the program, and for tests.
void joinSettingsScreens();
