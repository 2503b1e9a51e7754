#pragma once

// Gives the library what it asks of the lyrics.
void joinLyrics();
