#pragma once

// How much louder a room gets with its decay time, which the engine makes up for.
// `decay` is in ms, `roomSize` goes from 0 to 100.
double reverbLoudness(int roomSize, int decay);
