#pragma once

// Gives the player what it asks of the sound effects.
void joinEffectSettings();

// Puts the user's saved effects in force. On the main thread, once the storage folders are set up and before
// the first song.
void prepareEffectSettings();
