/*
 * Hands LyricUtils::keepLyric to the library's services as their keepLyric.
 */
#include "lyrics/JoinLyrics.h"

#include "library/LibraryServices.h"
#include "lyrics/LyricUtils.h"

void joinLyrics() {
    libraryServices().keepLyric = LyricUtils::keepLyric;
}
