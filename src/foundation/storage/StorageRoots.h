#pragma once

#include <QString>

// The folder of the application's own files. Whoever puts a folder into it makes that folder first.
[[nodiscard]] QString dataFolderPath();
