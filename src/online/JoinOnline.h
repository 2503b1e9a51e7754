#pragma once

// Gives the library and the player what they ask of the online client.
void joinOnline();
