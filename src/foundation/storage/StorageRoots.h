#pragma once

#include <QString>

// The user's audio files, and the folder of the application's own. Whoever puts a folder into the latter
// makes that folder first.
[[nodiscard]] QString documentsDirectoryPath();
[[nodiscard]] QString dataFolderPath();

// The folder of the user who is logged in, or of nobody; made when it's missing.
[[nodiscard]] QString userFolderPath();

// With all folders above it. True when it is there then; a file in its place makes it false.
bool ensureDirectoryExists(const QString &path);

// Tags it as excluded from backups. True when there is nothing to mark.
bool excludeFromBackup(const QString &path);

// Makes the data folder and keeps both roots out of backups.
void setupStorageDirectories();
