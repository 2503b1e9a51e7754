#pragma once

#include <QString>

// The application's own folders: $ORVAN_HOME, else ~/.local/share/orvan. They exist once they have been asked
// for. Paths have no "/" at the end.
namespace Home {

QString path();
QString documents();   // the user's audio files
QString musicFolder(); // the same by the name that the user knows: where a link leads
QString library();     // the application's data
QString caches();      // below library(); nothing but the application clears it

// The path of a file or folder in Documents as the user knows it: "~/Music/Jazz".
QString shownPath(const QString &path);

// For a program beside the one that has the home: settings last only as long as it runs, and the library
// stays closed.
void leaveToOthers() noexcept;
bool isLeftToOthers() noexcept;

// Another home, for tests; read anew by whoever asks from now on.
void setPath(const QString &path);

// Makes Documents a link to the user's folder, in one step for whoever looks there meanwhile. False when that
// folder can't be read, and when Documents has files of its own.
bool linkDocuments(const QString &folder);
bool documentsHaveOwnFiles(); // or links to some

// For a new user: the desktop's music folder, if it has one. Once Documents has led anywhere, or had anything
// in it, that stays.
void linkDocumentsToDesktopMusic();

} // namespace Home
