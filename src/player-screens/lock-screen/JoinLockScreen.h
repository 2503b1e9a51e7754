#pragma once

// Gives the player's hooks for the lyric outside the window to LockedScreenInfo.
void joinLockScreen();
