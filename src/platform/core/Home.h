#pragma once

#include <QString>

// The application's own folders: $ORVAN_HOME, else ~/.local/share/orvan. They exist once they have been asked
// for. Paths have no "/" at the end.
namespace Home {

QString path();
QString documents(); // the user's audio files
QString library();   // the application's data
QString caches();    // below library(); nothing but the application clears it

// Another home, for tests; read anew by whoever asks from now on.
void setPath(const QString &path);

// Makes Documents a link to the user's folder. False when the folder doesn't exist or Documents has files.
bool linkDocuments(const QString &folder);

} // namespace Home
