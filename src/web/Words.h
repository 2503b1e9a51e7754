#pragma once

#include <string>
#include <vector>

// What the player and this program say to each other: lines of words with blanks between them, in which
// whatever is no plain letter stands as its percent code. The second word is the page's number.
using Words = std::vector<std::string>;

[[nodiscard]] Words wordsOf(const std::string &line);
void tellPlayer(const Words &words);
