#pragma once

#include <QString>

// The folder with the user's own songs, into which uploads and downloads go too.
namespace MusicFolder {

[[nodiscard]] bool isNamed(); // else it is a hidden one of the program's own
[[nodiscard]] bool canBeRead();
[[nodiscard]] QString shownPath(); // as "~/Music"

void show();   // tells what it is for, and offers the next two
void choose(); // asks for another one, which the library follows at once
void open();   // in the desktop's file manager

} // namespace MusicFolder
