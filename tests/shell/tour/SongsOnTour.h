#pragma once

// A small music collection as people have it: albums with covers in their tags, lyrics, and some songs with
// nothing but a file name. One song lasts three minutes, the others some seconds.
void writeSongsOnTour();
